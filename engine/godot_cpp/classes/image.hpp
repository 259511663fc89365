/*
 * Holds pixel bytes together with their width and height and can save them as PNG. Whether an
 * image is empty is decided by the bytes alone, so the sizes play no part in it.
 */
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/packed_byte_array.hpp>

namespace godot {

class Image : public Resource {
	GDCLASS(Image, Resource)

	PackedByteArray data;
	int width = 0;
	int height = 0;

protected:
	static void _bind_methods();

public:
	enum Format : int {
		FORMAT_RGBA8 = 5,
	};

	static Ref<Image> create_from_data(
			int32_t p_width, int32_t p_height, bool p_use_mipmaps, Format p_format, const PackedByteArray &p_data);

	bool is_empty() const { return data.is_empty(); }
	Error save_png(const String &p_path) const;
};

} // namespace godot

VARIANT_ENUM_CAST(Image::Format);
