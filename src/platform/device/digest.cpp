/*
 * Gives OpenSSL's digests and random bytes as text, with hex() as the last step of each.
 */
#include "platform/device/digest.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <cstdlib>
#include <vector>

namespace {

std::string hex(const unsigned char* bytes, std::size_t size) {
    static const char* const digits = "0123456789abcdef";
    std::string text;
    text.reserve(2 * size);
    for (std::size_t i = 0; i < size; ++i) {
        // The high half comes first: 0xAF becomes "af".
        text += digits[bytes[i] >> 4];
        text += digits[bytes[i] & 15];
    }
    return text;
}

std::string digest(std::string_view bytes, const EVP_MD* kind) {
    // Large enough for every digest OpenSSL has; `size` tells how much was filled, 16 bytes for
    // MD5 and 32 for SHA-256.
    unsigned char result[EVP_MAX_MD_SIZE];
    unsigned int size = 0;
    // A failure gives an empty text, which no real digest is.
    if (EVP_Digest(bytes.data(), bytes.size(), result, &size, kind, nullptr) != 1)
        return {};
    return hex(result, size);
}

}  // namespace

std::string md5_hex(std::string_view bytes) {
    return digest(bytes, EVP_md5());
}

std::string sha256_hex(std::string_view bytes) {
    return digest(bytes, EVP_sha256());
}

std::string secure_random_hex(std::size_t bytes) {
    std::vector<unsigned char> random(bytes);
    // Without its source of randomness a system is broken beyond what an app can mend.
    if (RAND_bytes(random.data(), static_cast<int>(bytes)) != 1)
        std::abort();
    return hex(random.data(), bytes);
}
