// The OpenSSL functions that this program calls, under their own names.
//
// The two libraries are loaded at the first call: linking them would make every start 25% slower,
// and few programs need them.
#pragma once

#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/provider.h>
#include <openssl/rand.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

#include <atomic>

namespace vlt {

void* FindInOpenSsl(const char* function);  // throws Error::NotAvailable if it is missing

template <class Function>
class OpenSslFunction;

template <class Result, class... Arguments>
class OpenSslFunction<Result(Arguments...)> {
 public:
  constexpr explicit OpenSslFunction(const char* name) : name_(name) {}

  Result operator()(Arguments... arguments) const {
    Address address = found_.load(std::memory_order_relaxed);
    if (!address) found_ = address = reinterpret_cast<Address>(FindInOpenSsl(name_));
    return address(arguments...);
  }

 private:
  using Address = Result (*)(Arguments...);

  const char* name_;
  mutable std::atomic<Address> found_ = nullptr;
};

// Code in this namespace finds these objects before the functions of the headers, whose macros call them, too.
#define VLT_OPENSSL(name) inline constinit const OpenSslFunction<decltype(::name)> name(#name);
VLT_OPENSSL(ASN1_TIME_to_tm)
VLT_OPENSSL(ERR_clear_error)
VLT_OPENSSL(ERR_peek_last_error)
VLT_OPENSSL(ERR_reason_error_string)
VLT_OPENSSL(EVP_CIPHER_CTX_free)
VLT_OPENSSL(EVP_CIPHER_CTX_get_iv_length)
VLT_OPENSSL(EVP_CIPHER_CTX_get_key_length)
VLT_OPENSSL(EVP_CIPHER_CTX_new)
VLT_OPENSSL(EVP_CIPHER_CTX_set_flags)
VLT_OPENSSL(EVP_CIPHER_fetch)
VLT_OPENSSL(EVP_CIPHER_free)
VLT_OPENSSL(EVP_CipherFinal_ex)
VLT_OPENSSL(EVP_CipherInit_ex)
VLT_OPENSSL(EVP_CipherUpdate)
VLT_OPENSSL(EVP_Digest)
VLT_OPENSSL(EVP_EncryptInit_ex)
VLT_OPENSSL(EVP_EncryptUpdate)
VLT_OPENSSL(EVP_PKEY_get_base_id)
VLT_OPENSSL(EVP_PKEY_get_bits)
VLT_OPENSSL(EVP_Q_digest)
VLT_OPENSSL(EVP_Q_mac)
VLT_OPENSSL(EVP_aes_256_ctr)
VLT_OPENSSL(EVP_aes_256_wrap)
VLT_OPENSSL(EVP_aes_256_xts)
VLT_OPENSSL(EVP_sha256)
VLT_OPENSSL(OPENSSL_sk_num)
VLT_OPENSSL(OPENSSL_sk_value)
VLT_OPENSSL(OSSL_LIB_CTX_new)
VLT_OPENSSL(OSSL_PROVIDER_load)
VLT_OPENSSL(PKCS5_PBKDF2_HMAC)
VLT_OPENSSL(RAND_bytes)
VLT_OPENSSL(SSL_CIPHER_description)
VLT_OPENSSL(SSL_CTX_check_private_key)
VLT_OPENSSL(SSL_CTX_ctrl)
VLT_OPENSSL(SSL_CTX_free)
VLT_OPENSSL(SSL_CTX_get0_param)
VLT_OPENSSL(SSL_CTX_get_cert_store)
VLT_OPENSSL(SSL_CTX_load_verify_locations)
VLT_OPENSSL(SSL_CTX_new)
VLT_OPENSSL(SSL_CTX_set_default_passwd_cb)
VLT_OPENSSL(SSL_CTX_set_default_verify_paths)
VLT_OPENSSL(SSL_CTX_set_session_id_context)
VLT_OPENSSL(SSL_CTX_set_verify)
VLT_OPENSSL(SSL_CTX_use_PrivateKey_file)
VLT_OPENSSL(SSL_CTX_use_certificate_chain_file)
VLT_OPENSSL(SSL_ctrl)
VLT_OPENSSL(SSL_do_handshake)
VLT_OPENSSL(SSL_free)
VLT_OPENSSL(SSL_get0_peer_certificate)
VLT_OPENSSL(SSL_get_certificate)
VLT_OPENSSL(SSL_get_current_cipher)
VLT_OPENSSL(SSL_get_error)
VLT_OPENSSL(SSL_get_verify_result)
VLT_OPENSSL(SSL_new)
VLT_OPENSSL(SSL_pending)
VLT_OPENSSL(SSL_read)
VLT_OPENSSL(SSL_set_accept_state)
VLT_OPENSSL(SSL_set_connect_state)
VLT_OPENSSL(SSL_set_fd)
VLT_OPENSSL(SSL_shutdown)
VLT_OPENSSL(SSL_write)
VLT_OPENSSL(TLS_client_method)
VLT_OPENSSL(TLS_server_method)
VLT_OPENSSL(X509_NAME_oneline)
VLT_OPENSSL(X509_OBJECT_get0_X509)
VLT_OPENSSL(X509_STORE_get0_objects)
VLT_OPENSSL(X509_VERIFY_PARAM_set_flags)
VLT_OPENSSL(X509_check_host)
VLT_OPENSSL(X509_check_ip_asc)
VLT_OPENSSL(X509_cmp)
VLT_OPENSSL(X509_get0_notAfter)
VLT_OPENSSL(X509_get0_notBefore)
VLT_OPENSSL(X509_get0_pubkey)
VLT_OPENSSL(X509_get_issuer_name)
VLT_OPENSSL(X509_get_subject_name)
VLT_OPENSSL(X509_verify_cert_error_string)
#undef VLT_OPENSSL

struct FreeOpenSsl {
  void operator()(EVP_CIPHER* cipher) const { EVP_CIPHER_free(cipher); }
  void operator()(EVP_CIPHER_CTX* context) const { EVP_CIPHER_CTX_free(context); }
  void operator()(SSL* connection) const { SSL_free(connection); }
  void operator()(SSL_CTX* context) const { SSL_CTX_free(context); }
};

}  // namespace vlt
