/*
 * Reads a glTF file, as text or binary, into the app's own `ModelData`. `read_model` loads and
 * unpacks the bytes, lets tinygltf parse them and hands the result to a `Reader`, which copies it
 * part by part. The order of those parts matters: nodes come first because skins and clips
 * translate node numbers through `place_`, and materials come before the meshes that wear them.
 * Damage found on the way is thrown as `Broken`, and `read_model` turns it into a null result with
 * a message. Pictures in files of their own go through a cache that all readers share.
 */
#include <algorithm>
#include <cstring>
#include <exception>
#include <filesystem>
#include <map>
#include <mutex>

#include <tiny_gltf.h>

#include "platform/device/files.h"
#include "platform/device/gzip.h"
#include "platform/space/material.h"
#include "platform/space/model_data.h"

namespace {

// Checks every reference before it follows it: files can be cut short or edited by hand.
struct Broken {
    // The rest of a sentence that begins with the file's name, which `read_model` puts in front.
    std::string what;
};

// The negative test comes first, since the cast would turn -1 into a huge number. As -1 also
// stands for "none" in tinygltf, an optional reference has to be tested before the call. The
// result points into `list` and is good only while that neither grows nor goes away.
template <typename T>
const T& item(const std::vector<T>& list, int index, const char* what) {
    if (index < 0 || static_cast<std::size_t>(index) >= list.size())
        throw Broken{std::string("names a missing ") + what};
    return list[static_cast<std::size_t>(index)];
}

// Pictures that lie beside the models serve many of them: each is decoded once and kept for as long
// as anybody wears it.
TextureRef shared_picture(const std::string& file) {
    // Held while a picture is decoded too, so that two threads wanting the same one don't both do
    // the work: the second waits, then finds it in `known`.
    static std::mutex mutex;
    static std::map<std::string, std::weak_ptr<Texture>> known;
    // One key for each spelling: "crow/../bark.png" and "bark.png" are the same picture.
    const std::string path = std::filesystem::path(file).lexically_normal().string();
    const std::scoped_lock lock(mutex);
    // For a new path `known[path]` makes an empty weak pointer, and its `lock` gives null just as
    // that of a picture nobody wears any more. Both cases go on to read the file. The entry stays
    // empty if that fails, so the next call tries again.
    if (TextureRef texture = known[path].lock())
        return texture;
    const TextureRef texture = Texture::of_file(path);
    if (!texture)
        throw Broken{"needs " + path};
    texture->name = std::filesystem::path(path).stem().string();
    known[path] = texture;
    return texture;
}

// Leaves pictures with a file of their own to `shared_picture`.
bool read_picture(tinygltf::Image* image, const int index, std::string* error, std::string* warning,
                  int width, int height, const unsigned char* bytes, int size, void* user) {
    // True tells the parser that all went well, so it goes on with an image that has a uri but no
    // pixels. `texture` makes the same test on the uri later.
    return !image->uri.empty() ||
           tinygltf::LoadImageData(image, index, error, warning, width, height, bytes, size, user);
}

// What a model keeps in files of its own. A damaged one may name a folder instead.
template <typename Callbacks>  // newer releases have one more, and want all of them
Callbacks through_our_files() {
    Callbacks calls{
        .FileExists = [](const std::string& path,
                         void*) { return Files().exists(path) && !Files().is_folder(path); },
        .ExpandFilePath = [](const std::string& path, void*) { return path; },
        .ReadWholeFile =
            [](std::vector<unsigned char>* out, std::string* error, const std::string& path,
               void*) {
                std::string content;
                const FileResult read = Files().read(path, content);
                out->assign(content.begin(), content.end());
                if (!read && error)
                    *error += read.error;
                return static_cast<bool>(read);
            },
        .WriteWholeFile = [](std::string*, const std::string&, const std::vector<unsigned char>&,
                             void*) { return false; },
    };
    // The missing member makes this test false, instead of stopping the build, only because
    // `Callbacks` is a template parameter. The branch is then dropped.
    if constexpr (requires { calls.GetFileSizeInBytes; })
        calls.GetFileSizeInBytes = [](std::size_t* size, std::string*, const std::string&, void*) {
            *size = 0;  // any will do
            return true;
        };
    return calls;
}

// Serves for one file and one call of `read`, since everything is appended to `out_`. It refers to
// the parsed model without owning it, so the model has to live until `read` is done.
class Reader {
public:
    Reader(const tinygltf::Model& from, std::string folder)
        : in_(from), folder_(std::move(folder)) {}

    std::shared_ptr<ModelData> read() {
        order_nodes();
        read_materials();
        for (const tinygltf::Mesh& mesh : in_.meshes)
            out_->meshes.push_back(read_mesh(mesh));
        for (const tinygltf::Skin& skin : in_.skins)
            read_skin(skin);
        for (const tinygltf::Animation& animation : in_.animations)
            read_clip(animation);
        return out_;
    }

private:
    // Any accessor as plain floats, `width` of them for each element.
    std::vector<float> floats(int accessor, int width) {
        // The result has `count * width` floats whatever the file's own element holds: parts that
        // it lacks stay 0, and parts beyond `width` are left out. A colour of three parts read
        // with a width of 4 becomes (r, g, b, 0).
        const auto& a = item(in_.accessors, accessor, "accessor");
        const int parts = tinygltf::GetNumComponentsInType(static_cast<std::uint32_t>(a.type));
        const int bytes =
            tinygltf::GetComponentSizeInBytes(static_cast<std::uint32_t>(a.componentType));
        // The count comes from the file and decides how much memory is taken below, so it is
        // limited to 4194304 elements first.
        if (parts < 1 || bytes < 1 || a.count > (std::size_t{1} << 22))
            throw Broken{"has an accessor of an unknown type"};
        std::vector<float> out(a.count * static_cast<std::size_t>(width));
        if (a.bufferView < 0)
            return out;  // all zero, as the format says
        const auto& view = item(in_.bufferViews, a.bufferView, "buffer view");
        const auto& buffer = item(in_.buffers, view.buffer, "buffer");
        const int stride = a.ByteStride(view);
        const std::size_t start = view.byteOffset + a.byteOffset;
        // The last element needs only its own bytes, not a whole stride: three elements of 12
        // bytes at a stride of 16 need 2 * 16 + 12 = 44 bytes, not 48. An empty list is let
        // through before `count - 1` could wrap around. A negative stride is how tinygltf reports
        // one that it can't work out.
        if (stride < 0 || (a.count > 0 && start + (a.count - 1) * static_cast<std::size_t>(stride) +
                                                  static_cast<std::size_t>(parts * bytes) >
                                              buffer.data.size()))
            throw Broken{"is shorter than its lists"};
        for (std::size_t i = 0; i < a.count; ++i) {
            const unsigned char* p =
                buffer.data.data() + start + i * static_cast<std::size_t>(stride);
            for (int c = 0; c < std::min(parts, width); ++c)
                out[i * static_cast<std::size_t>(width) + static_cast<std::size_t>(c)] =
                    number(p + c * bytes, a.componentType, a.normalized);
        }
        return out;
    }

    template <typename T>
    static T load(const unsigned char* p) {
        // Copied byte by byte, because a place in a buffer need not be aligned for `T`, and
        // reading through a cast pointer would then be undefined.
        T value;
        std::memcpy(&value, p, sizeof value);
        return value;
    }

    // Normalized integers become shares: an unsigned byte of 51 gives 51 / 255 = 0.2. The signed
    // types have one more value below zero than above, so -128 / 127 would fall under -1 and is
    // held there. Unsigned ints end in the default as 0; `whole_numbers` copies those itself.
    static float number(const unsigned char* p, int type, bool normalized) {
        switch (type) {
            case TINYGLTF_COMPONENT_TYPE_FLOAT:
                return load<float>(p);
            case TINYGLTF_COMPONENT_TYPE_UNSIGNED_BYTE:
                return normalized ? *p / 255.0f : *p;
            case TINYGLTF_COMPONENT_TYPE_BYTE: {
                const auto v = load<std::int8_t>(p);
                return normalized ? std::max(v / 127.0f, -1.0f) : v;
            }
            case TINYGLTF_COMPONENT_TYPE_UNSIGNED_SHORT: {
                const auto v = load<std::uint16_t>(p);
                return normalized ? v / 65535.0f : v;
            }
            case TINYGLTF_COMPONENT_TYPE_SHORT: {
                const auto v = load<std::int16_t>(p);
                return normalized ? std::max(v / 32767.0f, -1.0f) : v;
            }
            default:
                return 0.0f;
        }
    }

    template <typename T>
    std::vector<T> list(int accessor) {
        // `T` has to be nothing but floats in the file's order, since the numbers are copied over
        // it as they lie. For `Vec3` the width is 12 / 4 = 3, so 30 floats make 10 elements.
        static_assert(sizeof(T) % sizeof(float) == 0);
        const auto plain = floats(accessor, sizeof(T) / sizeof(float));
        std::vector<T> out(plain.size() * sizeof(float) / sizeof(T));
        if (!plain.empty())
            std::memcpy(static_cast<void*>(out.data()), plain.data(), plain.size() * sizeof(float));
        return out;
    }

    template <typename T>
    std::vector<T> attribute(const std::map<std::string, int>& attributes, const char* name) {
        // An attribute that the file leaves out gives an empty list, which `read_surface` accepts
        // for the optional ones. One that is named but broken throws.
        const auto found = attributes.find(name);
        return found == attributes.end() ? std::vector<T>{} : list<T>(found->second);
    }

    std::vector<std::uint32_t> whole_numbers(int accessor) {
        const auto& a = item(in_.accessors, accessor, "accessor");
        // Bytes and shorts fit into a float exactly, so they may take the way through `floats`.
        // Full 32-bit numbers may not: above 16777216 a float skips whole numbers, and 16777217
        // would name the point before it.
        if (a.componentType != TINYGLTF_COMPONENT_TYPE_UNSIGNED_INT) {
            const auto small = floats(accessor, 1);
            return {small.begin(), small.end()};
        }
        const auto& view = item(in_.bufferViews, a.bufferView, "buffer view");
        const auto& buffer = item(in_.buffers, view.buffer, "buffer");
        const std::size_t start = view.byteOffset + a.byteOffset;
        // Dividing what is left by 4 avoids a product that could overflow with a huge count. The
        // first half of the test keeps the subtraction from wrapping.
        if (start > buffer.data.size() || a.count > (buffer.data.size() - start) / 4)
            throw Broken{"is shorter than its lists"};
        std::vector<std::uint32_t> out(a.count);
        if (a.count > 0)
            std::memcpy(out.data(), buffer.data.data() + start, a.count * 4);
        return out;
    }

    // Parents first, so that a plain loop can walk the tree.
    void order_nodes() {
        // -1 marks a node that no root has led to yet. `add_node` uses it to find repeats, and
        // `node_at` to find nodes outside the scene.
        place_.assign(in_.nodes.size(), -1);
        std::vector<int> top;
        // A file that names no scene has -1 here and gets the first. The remainder keeps a number
        // that is too high within the list: 5 of 2 scenes gives scene 1. Without scenes the model
        // has no nodes.
        if (!in_.scenes.empty())
            top = in_.scenes[static_cast<std::size_t>(std::max(in_.defaultScene, 0)) %
                             in_.scenes.size()]
                      .nodes;
        for (const int root : top) {
            add_node(root, -1);
            // The root's number can be used unchecked here, because `add_node` has thrown already
            // if it was out of range.
            out_->roots.push_back(place_[static_cast<std::size_t>(root)]);
        }
    }

    void add_node(int index, int parent) {
        const tinygltf::Node& from = item(in_.nodes, index, "node");
        // A place is given before the children are visited, so a node that names one of its
        // ancestors as a child is caught as well, and the recursion can't run in a circle.
        int& place = place_[static_cast<std::size_t>(index)];
        if (place >= 0)
            throw Broken{"has a node with two parents"};
        place = static_cast<int>(out_->nodes.size());
        const int here = place;
        ModelNode node;
        node.name = from.name;
        node.parent = parent;
        node.mesh = from.mesh;
        node.skin = from.skin;
        // Only the check is wanted here. The number itself can be kept, as `read` makes one mesh
        // and one skin for each of the file's, in the same order.
        if (from.mesh >= 0)
            item(in_.meshes, from.mesh, "mesh");
        if (from.skin >= 0)
            item(in_.skins, from.skin, "skin");
        // The file lists a matrix column by column: 0 to 2, 4 to 6 and 8 to 10 are the axes, 12 to
        // 14 the position. The pose keeps turn and scale apart, so both are drawn out of the axes.
        if (from.matrix.size() == 16) {
            const auto m = [&](std::size_t i) { return static_cast<float>(from.matrix[i]); };
            const Basis basis{{m(0), m(1), m(2)}, {m(4), m(5), m(6)}, {m(8), m(9), m(10)}};
            node.pose = {{m(12), m(13), m(14)}, basis.rotation(), basis.scale()};
        }
        if (from.translation.size() == 3)
            node.pose.position = vec(from.translation);
        if (from.scale.size() == 3)
            node.pose.scale = vec(from.scale);
        if (from.rotation.size() == 4)
            node.pose.rotation =
                Quat{static_cast<float>(from.rotation[0]), static_cast<float>(from.rotation[1]),
                     static_cast<float>(from.rotation[2]), static_cast<float>(from.rotation[3])}
                    .normalized();
        // Added before its children, which therefore get higher numbers: a root 4 with the
        // children 2 and 7 becomes 0, 1 and 2. The parent is reached by number below, since a
        // reference into `nodes` would not survive the list's growth.
        out_->nodes.push_back(std::move(node));
        if (parent >= 0)
            out_->nodes[static_cast<std::size_t>(parent)].children.push_back(here);
        for (const int child : from.children)
            add_node(child, here);
    }

    static Vec3 vec(const std::vector<double>& v) {
        return {static_cast<float>(v[0]), static_cast<float>(v[1]), static_cast<float>(v[2])};
    }

    // Skins and clips name nodes by the file's numbers, while `out_->nodes` is in the order of the
    // walk. This goes from one to the other, so it works only after `order_nodes`.
    int node_at(int index) {
        const int place = item(place_, index, "node");
        if (place < 0)
            throw Broken{"names a node outside its scene"};
        return place;
    }

    TextureRef texture(int index) {
        // No texture at all is no error, and the material then goes without a picture.
        if (index < 0)
            return nullptr;
        const int source = item(in_.textures, index, "texture").source;
        // Looked up by image, not by texture, so that two textures over one image share their
        // pixels. Images that gave nothing are remembered as null too.
        if (const auto known = textures_.find(source); known != textures_.end())
            return known->second;
        const tinygltf::Image& image = item(in_.images, source, "image");
        if (!image.uri.empty()) {
            out_->textures.push_back(shared_picture(folder_ + image.uri));
            return textures_[source] = out_->textures.back();
        }
        // A picture inside the file with other than 8 bits, or with fewer than three parts to a
        // pixel, is passed over and the model is still read. One with too few bytes below breaks
        // it.
        if (image.width < 1 || image.height < 1 || image.bits != 8 || image.component < 3)
            return textures_[source] = nullptr;
        Image pixels(image.width, image.height);
        const auto parts = static_cast<std::size_t>(image.component);
        // `pixels` has four bytes to a pixel, the file's image `parts` of them. For 2 by 2 pixels
        // of three parts that is 16 / 4 * 3 = 12 bytes.
        if (image.image.size() < pixels.pixels.size() / 4 * parts)
            throw Broken{"holds half a picture"};
        for (std::size_t i = 0; i < pixels.pixels.size() / 4; ++i) {
            // A picture without alpha gets 255 for it, which is fully opaque.
            for (std::size_t c = 0; c < 4; ++c)
                pixels.pixels[i * 4 + c] = c < parts ? image.image[i * parts + c] : 255;
        }
        auto made = std::make_shared<Texture>(std::move(pixels));
        made->name = image.name;
        out_->textures.push_back(made);
        return textures_[source] = made;
    }

    // Adds exactly one material for each in the file, in the same order, so `read_surface` can use
    // the file's numbers on `out_->materials`.
    void read_materials() {
        for (const tinygltf::Material& from : in_.materials) {
            auto material = std::make_shared<Material>();
            material->name = from.name;
            const auto& f = from.pbrMetallicRoughness.baseColorFactor;
            Color linear;
            if (f.size() == 4)
                linear = {static_cast<float>(f[0]), static_cast<float>(f[1]),
                          static_cast<float>(f[2]), static_cast<float>(f[3])};
            // glTF gives its colour factors in linear light, and the material takes them as sRGB.
            // The emission below is turned the same way.
            material->set_color(linear.to_srgb());
            if (const auto picture = texture(from.pbrMetallicRoughness.baseColorTexture.index))
                material->set("picture", picture);
            material->set("roughness",
                          static_cast<float>(from.pbrMetallicRoughness.roughnessFactor));
            // Black is what glTF assumes when nothing glows, so neither emission nor its energy is
            // set for it.
            if (from.emissiveFactor.size() == 3 &&
                vec(from.emissiveFactor).length_squared() > 0.0f) {
                const Vec3 e = vec(from.emissiveFactor);
                material->set("emission", Color{e.x, e.y, e.z}.to_srgb());
                const auto strong = from.extensions.find("KHR_materials_emissive_strength");
                if (strong != from.extensions.end() && strong->second.Has("emissiveStrength"))
                    material->set("emission_energy",
                                  static_cast<float>(
                                      strong->second.Get("emissiveStrength").GetNumberAsDouble()));
            }
            // How the surface takes light: the format has no words for it.
            for (const char* share : {"specular", "back_light"}) {
                if (from.extras.IsObject() && from.extras.Has(share))
                    material->set(share,
                                  static_cast<float>(from.extras.Get(share).GetNumberAsDouble()));
            }
            if (from.doubleSided)
                material->state.faces = Faces::BOTH;
            if (from.alphaMode == "MASK")
                material->state.blend = Blend::CUT_OUT;
            if (from.alphaMode == "BLEND")
                material->state.blend = Blend::ALPHA;
            material->state.unshaded = from.extensions.contains("KHR_materials_unlit");
            out_->materials.push_back(std::move(material));
        }
    }

    MeshRef read_mesh(const tinygltf::Mesh& from) {
        auto mesh = std::make_shared<Mesh>();
        mesh->name = from.name;
        if (from.extras.Has("targetNames"))
            for (std::size_t i = 0; i < from.extras.Get("targetNames").ArrayLen(); ++i)
                mesh->shape_names.push_back(
                    from.extras.Get("targetNames").Get(static_cast<int>(i)).Get<std::string>());
        for (const tinygltf::Primitive& primitive : from.primitives) {
            // tinygltf leaves the mode at -1 when the file gives none, and the format's default is
            // triangles.
            if (primitive.mode != TINYGLTF_MODE_TRIANGLES && primitive.mode != -1)
                continue;  // loose lines and points are left over from modelling
            mesh->surfaces.push_back(read_surface(primitive));
            // Shapes that the file leaves unnamed are called by their number, as "Shape2" for the
            // third. The surface is then filled up with empty shapes to one for each name: with
            // two names and one target, its second shape moves nothing.
            while (mesh->shape_names.size() < primitive.targets.size())
                mesh->shape_names.push_back("Shape" + std::to_string(mesh->shape_names.size()));
            mesh->surfaces.back().shapes.resize(mesh->shape_names.size());
        }
        mesh->changed();
        // Comes after the surfaces, because each coarser form is compared with their number and
        // checked against their points.
        if (from.extras.Has("coarser"))
            mesh->coarser = read_coarser(from.extras.Get("coarser"), *mesh);
        return mesh;
    }

    // The format has no words for them.
    std::vector<CoarserForm> read_coarser(const tinygltf::Value& from, const Mesh& mesh) {
        std::vector<CoarserForm> forms;
        for (int i = 0; i < static_cast<int>(from.ArrayLen()); ++i) {
            const tinygltf::Value& one = from.Get(i);
            // One list for each surface that was kept; primitives skipped as lines or points don't
            // count.
            if (!one.Has("indices") || one.Get("indices").ArrayLen() != mesh.surfaces.size())
                throw Broken{"has half a coarser form"};
            const tinygltf::Value& lists = one.Get("indices");
            CoarserForm& form = forms.emplace_back();
            form.off_m = static_cast<float>(one.Get("off").GetNumberAsDouble());
            for (std::size_t k = 0; k < mesh.surfaces.size(); ++k) {
                // The list holds accessor numbers. A coarser form has triangles of its own but
                // uses the points of the full surface, so its corners are checked against those.
                form.indices.push_back(
                    whole_numbers(lists.Get(static_cast<int>(k)).GetNumberAsInt()));
                check_corners(form.indices.back(), mesh.surfaces[k].positions.size());
            }
        }
        return forms;
    }

    static void check_corners(const std::vector<std::uint32_t>& indices, std::size_t points) {
        // Valid corners run from 0 to `points - 1`: with four points, 3 passes and 4 throws.
        // Without points, a single index is enough to throw.
        if (std::ranges::any_of(indices, [&](std::uint32_t i) { return i >= points; }))
            throw Broken{"has a triangle without a corner"};
    }

    Surface read_surface(const tinygltf::Primitive& from) {
        Surface s;
        s.positions = attribute<Vec3>(from.attributes, "POSITION");
        s.normals = attribute<Vec3>(from.attributes, "NORMAL");
        s.uvs = attribute<Vec2>(from.attributes, "TEXCOORD_0");
        s.weights = attribute<Vec4>(from.attributes, "WEIGHTS_0");
        if (const auto paint = from.attributes.find("COLOR_0"); paint != from.attributes.end()) {
            const std::vector<Vec4> colors = list<Vec4>(paint->second);
            // Colours of three parts come out of `floats` with a w of 0, which would make them
            // fully transparent, so their alpha is set to 1 here.
            const bool solid =
                item(in_.accessors, paint->second, "accessor").type == TINYGLTF_TYPE_VEC3;
            s.colors.reserve(colors.size());
            for (const Vec4& c : colors)
                s.colors.emplace_back(c.x, c.y, c.z, solid ? 1.0f : c.w);
        }
        for (const Vec4& j : attribute<Vec4>(from.attributes, "JOINTS_0"))
            s.joints.push_back({static_cast<std::uint16_t>(j.x), static_cast<std::uint16_t>(j.y),
                                static_cast<std::uint16_t>(j.z), static_cast<std::uint16_t>(j.w)});
        // Without indices the points are corners in the order they stand, so 0, 1, 2 and so on
        // says the same. Code further on can then count on a list of indices.
        if (from.indices >= 0)
            s.indices = whole_numbers(from.indices);
        else
            for (std::uint32_t i = 0; i < s.positions.size(); ++i)
                s.indices.push_back(i);

        const std::size_t count = s.positions.size();
        const auto fits = [&](const auto& values) {
            return values.empty() || values.size() == count;
        };
        // Optional lists are either empty or have one value for each point. Joints and weights
        // must also come together, since one says nothing without the other.
        if (!fits(s.normals) || !fits(s.uvs) || !fits(s.colors) || !fits(s.joints) ||
            !fits(s.weights) || s.joints.size() != s.weights.size())
            throw Broken{"has lists of different lengths"};
        check_corners(s.indices, count);
        // The four weights of a point are made to add up to 1: (2, 1, 1, 0) becomes (0.5, 0.25,
        // 0.25, 0). If they add up to nothing, dividing would fail, and the point follows its
        // first joint alone.
        for (Vec4& w : s.weights) {
            const float sum = w.x + w.y + w.z + w.w;
            w = sum > 0.0f ? w * (1.0f / sum) : Vec4{1.0f, 0.0f, 0.0f, 0.0f};
        }
        // Stands after `check_corners`, so that the triangles name only points that exist by now.
        if (s.normals.empty())
            s.make_normals();
        // Targets hold offsets from the base points, not places. They may leave out either list
        // but not shorten it.
        for (const auto& target : from.targets) {
            ShapeOffsets shape{attribute<Vec3>(target, "POSITION"),
                               attribute<Vec3>(target, "NORMAL")};
            if (!fits(shape.positions) || !fits(shape.normals))
                throw Broken{"has lists of different lengths"};
            s.shapes.push_back(std::move(shape));
        }
        if (from.material >= 0) {
            s.material = item(out_->materials, from.material, "material");
            s.material_name = s.material->name;
        }
        return s;
    }

    void read_skin(const tinygltf::Skin& from) {
        Skin skin;
        skin.name = from.name;
        // The order has to stay as it is: the numbers in a surface's `joints` count along this
        // list, and so do the inverse binds.
        for (const int joint : from.joints)
            skin.joints.push_back(node_at(joint));
        skin.inverse_binds.resize(skin.joints.size());
        if (from.inverseBindMatrices >= 0) {
            const auto m = floats(from.inverseBindMatrices, 16);
            if (m.size() < skin.joints.size() * 16)
                throw Broken{"has a skin without all its binds"};
            for (std::size_t i = 0; i < skin.joints.size(); ++i) {
                // Column by column, as with a node's matrix; the numbers 3, 7, 11 and 15 are the
                // fixed bottom row and are left out.
                const float* c = &m[i * 16];
                skin.inverse_binds[i] = {
                    {{c[0], c[1], c[2]}, {c[4], c[5], c[6]}, {c[8], c[9], c[10]}},
                    {c[12], c[13], c[14]}};
            }
        }
        out_->skins.push_back(std::move(skin));
    }

    template <typename T>
    void read_track(Track<T>& track, const tinygltf::AnimationSampler& from, Clip& clip) {
        track.times = floats(from.input, 1);
        track.values = list<T>(from.output);
        track.stepped = from.interpolation == "STEP";
        // Each key has three values here: a tangent, the point and another tangent. Two keys give
        // six values, of which 1 and 4 move to 0 and 1. Moving them in place works because each is
        // read at or beyond the place being written.
        if (from.interpolation == "CUBICSPLINE") {  // keep the points, drop the tangents
            for (std::size_t i = 0; i * 3 + 1 < track.values.size(); ++i)
                track.values[i] = track.values[i * 3 + 1];
            track.values.resize(track.values.size() / 3);
        }
        // Compared only now that the tangents are gone. The order also makes the last time the
        // greatest, which the clip's length relies on.
        if (track.times.size() != track.values.size() || !std::ranges::is_sorted(track.times))
            throw Broken{"has a track whose keys and times differ"};
        if (!track.times.empty())
            clip.length = std::max(clip.length, track.times.back());
    }

    void read_clip(const tinygltf::Animation& from) {
        Clip clip;
        clip.name = from.name;
        // Each channel moves one property, so several of them meet in one entry for their node.
        // The map also puts the nodes in rising order, which is parents first.
        std::map<int, NodeTracks> tracks;
        for (const tinygltf::AnimationChannel& channel : from.channels) {
            if (channel.target_node < 0)
                continue;
            const int node = node_at(channel.target_node);
            const auto& sampler = item(from.samplers, channel.sampler, "sampler");
            NodeTracks& to = tracks[node];
            to.node = node;
            if (channel.target_path == "translation")
                read_track(to.position, sampler, clip);
            else if (channel.target_path == "rotation")
                read_track(to.rotation, sampler, clip);
            else if (channel.target_path == "scale")
                read_track(to.scale, sampler, clip);
            else if (channel.target_path == "weights")
                read_shape_tracks(to, sampler, clip);
        }
        for (auto& [node, track] : tracks)
            clip.nodes.push_back(std::move(track));
        out_->clips.push_back(std::move(clip));
    }

    void read_shape_tracks(NodeTracks& to, const tinygltf::AnimationSampler& from, Clip& clip) {
        const auto times = floats(from.input, 1);
        const auto values = floats(from.output, 1);
        // All shapes of a key stand together. With 2 keys and 6 values there are 3 shapes, and
        // shape 1 takes the values 1 and 4. Each becomes a track of its own with a copy of the
        // times.
        const std::size_t shapes = times.empty() ? 0 : values.size() / times.size();
        for (std::size_t shape = 0; shape < shapes; ++shape) {
            Track<float> track{times, {}, from.interpolation == "STEP"};
            for (std::size_t key = 0; key < times.size(); ++key)
                track.values.push_back(values[key * shapes + shape]);
            to.shapes.push_back(std::move(track));
        }
        if (!times.empty())
            clip.length = std::max(clip.length, times.back());
    }

    const tinygltf::Model& in_;
    std::shared_ptr<ModelData> out_ = std::make_shared<ModelData>();
    std::vector<int> place_;  // of the file's nodes in ours
    std::string folder_;
    std::map<int, TextureRef> textures_;
};

}  // namespace

// Gives null when anything fails, with the reason in `error` unless that is null.
ModelRef read_model(const std::string& file, std::string* error) {
    const auto fail = [&](const std::string& why) {
        if (error)
            *error = file + " " + why;
        return nullptr;
    };
    tinygltf::Model model;
    tinygltf::TinyGLTF gltf;
    gltf.SetImageLoader(read_picture, nullptr);
    gltf.SetFsCallbacks(through_our_files<tinygltf::FsCallbacks>());
    std::string problem, warning;
    // Keeps the slash, so a uri can be appended directly: "crow/crow.glb" gives "crow/". Without a
    // slash, `rfind` gives the highest number, adding 1 wraps it to 0, and the folder is empty.
    const std::string folder = file.substr(0, file.rfind('/') + 1);
    std::string text;
    if (const FileResult got = Files().read(file, text); !got)
        return fail("cannot be read: " + got.error);
    if (!open_gzip(text))
        return fail("is packed, and damaged");
    const auto size = static_cast<unsigned>(text.size());
    // Covers the parser as well as the `Reader`, so neither's exceptions reach the caller, which
    // may be a worker thread.
    try {
        const bool read =
            file.ends_with(".gltf")
                ? gltf.LoadASCIIFromString(&model, &problem, &warning, text.data(), size, folder)
                : gltf.LoadBinaryFromMemory(&model, &problem, &warning,
                                            reinterpret_cast<const unsigned char*>(text.data()),
                                            size, folder);
        if (!read)
            return fail("cannot be read: " + problem);
        auto data = Reader(model, folder).read();
        data->path = file;
        // Made once all meshes are read, because it lists every one of them. They all share this
        // one object.
        const auto source = std::make_shared<const ModelFile>(
            ModelFile{file, {data->meshes.begin(), data->meshes.end()}});
        for (const MeshRef& mesh : data->meshes)
            mesh->file = source;
        return data;
    } catch (const Broken& broken) {
        return fail(broken.what);
    } catch (const std::exception& thrown) {  // a length that no memory can hold
        return fail(std::string("cannot be read: ") + thrown.what());
    }
}
