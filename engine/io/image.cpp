/*
 * Makes images from raw RGBA8 bytes and writes them out as PNG files. The factory checks format,
 * size and byte count, so saving hands the stored bytes to libpng after only an emptiness check.
 */
#include <godot_cpp/classes/image.hpp>

#include <godot_cpp/classes/project_settings.hpp>

#include <png.h>

namespace godot {

void Image::_bind_methods() {
	ClassDB::bind_static_method("Image",
			D_METHOD("create_from_data", "width", "height", "use_mipmaps", "format", "data"), &Image::create_from_data);
	ClassDB::bind_method(D_METHOD("is_empty"), &Image::is_empty);
	ClassDB::bind_method(D_METHOD("save_png", "path"), &Image::save_png);

	BIND_ENUM_CONSTANT(FORMAT_RGBA8);
}

Ref<Image> Image::create_from_data(
		int32_t p_width, int32_t p_height, bool p_use_mipmaps, Format p_format, const PackedByteArray &p_data) {
	ERR_FAIL_COND_V_MSG(p_use_mipmaps || p_format != FORMAT_RGBA8, Ref<Image>(),
			"Only images in the format RGBA8 and without mipmaps can be made here.");
	ERR_FAIL_COND_V_MSG(p_width <= 0 || p_height <= 0, Ref<Image>(),
			vformat("The Image width and height must be greater than 0, but are %d and %d.", p_width, p_height));
	// Four bytes per pixel, so 2x3 needs 24. The product is taken in 64 bits because 30000x20000
	// gives 2400000000, more than an int32_t holds.
	const int64_t expected = int64_t(p_width) * p_height * 4;
	ERR_FAIL_COND_V_MSG(p_data.size() != expected, Ref<Image>(),
			vformat("Expected data size of %dx%d RGBA8 image is %d, but %d was given.", p_width, p_height, expected,
					p_data.size()));
	Ref<Image> image;
	image.instantiate();
	image->width = p_width;
	image->height = p_height;
	image->data = p_data;
	return image;
}

Error Image::save_png(const String &p_path) const {
	if (is_empty()) {
		return ERR_INVALID_DATA;
	}
	png_image header = {};
	header.version = PNG_IMAGE_VERSION;
	header.width = png_uint_32(width);
	header.height = png_uint_32(height);
	header.format = PNG_FORMAT_RGBA;
	const CharString file = ProjectSettings::globalize(p_path).utf8();
	// The zeros ask for no conversion to 8 bits and for rows packed without gaps; the null means
	// there is no colormap. libpng returns zero on failure, and the header is freed either way
	// before that is reported.
	const bool done = png_image_write_to_file(&header, file.get_data(), 0, data.ptr(), 0, nullptr);
	png_image_free(&header);
	ERR_FAIL_COND_V_MSG(!done, ERR_CANT_CREATE, vformat("Can't save PNG at path: '%s'.", p_path));
	return OK;
}

} // namespace godot
