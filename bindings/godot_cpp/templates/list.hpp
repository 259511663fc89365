/*
 * A doubly linked list whose elements serve as handles: each knows its list and its own position,
 * so it can find its neighbours or erase itself without a search. It wraps std::list, whose nodes
 * don't move, and push_back() and push_front() go through hold() to give a new element its
 * position. Iterators yield the values, while front(), find() and next() yield elements, or null
 * where there is none.
 */
#pragma once

#include <list>
#include <utility>

namespace godot {

// An element stays where it is until it is erased.
template <typename T>
class List {
public:
	class Element {
		friend class List;

		T value;
		List *home;
		typename std::list<Element>::iterator at;

	public:
		Element *next() {
			auto following = std::next(at);
			return following == home->items.end() ? nullptr : &*following;
		}
		const Element *next() const { return const_cast<Element *>(this)->next(); }
		Element *prev() { return at == home->items.begin() ? nullptr : &*std::prev(at); }
		const Element *prev() const { return const_cast<Element *>(this)->prev(); }
		T &get() { return value; }
		const T &get() const { return value; }
		// Destroys this very element, so when erasing along the way next() has to be asked for
		// beforehand.
		void erase() { home->erase(this); }

		// A value is made and then assigned to, as in the engine's own binding layer.
		Element(List *p_home, T &&p_value) : home(p_home) { value = std::move(p_value); }
	};

private:
	std::list<Element> items;

	template <typename Item, typename Inner>
	class Walk {
		Inner at;

	public:
		Item &operator*() const { return at->get(); }
		Item *operator->() const { return &at->get(); }
		Walk &operator++() {
			++at;
			return *this;
		}
		bool operator==(const Walk &p_other) const { return at == p_other.at; }
		bool operator!=(const Walk &p_other) const { return at != p_other.at; }

		explicit Walk(Inner p_at) : at(p_at) {}
	};

	Element *hold(typename std::list<Element>::iterator p_at) {
		// The position exists only once the node is in the list, so the constructor can't set it.
		p_at->at = p_at;
		return &*p_at;
	}

public:
	using Iterator = Walk<T, typename std::list<Element>::iterator>;
	using ConstIterator = Walk<const T, typename std::list<Element>::const_iterator>;

	int size() const { return int(items.size()); }
	bool is_empty() const { return items.empty(); }

	Element *front() { return items.empty() ? nullptr : &items.front(); }
	const Element *front() const { return items.empty() ? nullptr : &items.front(); }
	Element *back() { return items.empty() ? nullptr : &items.back(); }
	const Element *back() const { return items.empty() ? nullptr : &items.back(); }

	Element *push_back(T p_value) { return hold(items.emplace(items.end(), this, std::move(p_value))); }
	Element *push_front(T p_value) { return hold(items.emplace(items.begin(), this, std::move(p_value))); }

	Element *find(const T &p_value) {
		for (Element &element : items) {
			if (element.value == p_value) {
				return &element;
			}
		}
		return nullptr;
	}
	bool erase(Element *p_element) {
		if (p_element) {
			items.erase(p_element->at);
		}
		return p_element != nullptr;
	}
	bool erase(const T &p_value) { return erase(find(p_value)); }
	// Unlike erase(), which takes null, this needs a list that isn't empty, and so does
	// pop_back().
	void pop_front() { items.pop_front(); }
	void pop_back() { items.pop_back(); }
	void clear() { items.clear(); }

	Iterator begin() { return Iterator(items.begin()); }
	Iterator end() { return Iterator(items.end()); }
	ConstIterator begin() const { return ConstIterator(items.begin()); }
	ConstIterator end() const { return ConstIterator(items.end()); }

	List &operator=(const List &p_other) {
		if (this != &p_other) {
			items.clear();
			for (const T &value : p_other) {
				push_back(value);
			}
		}
		return *this;
	}

	List() = default;
	explicit List(const List &p_other) { *this = p_other; }
	// Moving a std::list hands over its nodes, so each element's position stays valid and only its
	// home has to change. Without that, next() and erase() would go to the old list.
	List(List &&p_other) : items(std::move(p_other.items)) {
		for (Element &element : items) {
			element.home = this;
		}
	}
};

} // namespace godot
