/*
 * Runs TLS with OpenSSL over a non-blocking socket. TlsContexts supplies a context with
 * certificates and rules for checking, a Tls object is built on it, and Handshake is called again
 * after each wait until it returns kDone; then data can pass. Failures while setting up or shaking
 * hands are thrown as TlsFailure, whereas a lost connection later shows as an end when receiving
 * and as an OsError when sending. OpenSSL's error queue is shared by all calls of a thread, so it
 * is emptied before each operation whose result is examined.
 */
#include "devices/tcp/tls.h"

#include "base/text.h"
#include "platform/folder.h"
#include "platform/os_error.h"

namespace vlt {
namespace {

constexpr int kBrokenPipe = 32;

// Takes the newest entry of OpenSSL's error queue and empties the queue. Call it before anything
// else clears the queue, or the reason is lost; without one the text is empty.
std::string Reason() {
  const unsigned long error = ERR_peek_last_error();
  const char* reason = error ? ERR_reason_error_string(error) : nullptr;
  ERR_clear_error();
  return reason ? std::string(": ") + reason : std::string();
}

[[noreturn]] void Refuse(const char* text) {
  throw TlsFailure{text + Reason()};
}

void UseCertificate(SSL_CTX* context, const std::string& file) {
  if (!FindFile(file)) Refuse("Can not find certificate file");
  // Otherwise OpenSSL would prompt for the key's password, in the middle of a form.
  SSL_CTX_set_default_passwd_cb(context, [](char*, int, int, void*) { return 0; });
  // The certificate has to be loaded before the key: OpenSSL compares a key with the certificate
  // already present, which is how the mismatch below is recognised. Both come from the same file.
  if (SSL_CTX_use_certificate_chain_file(context, file.c_str()) != 1)
    Refuse("Can not use certificate on file");
  const char* kMismatch = "Private key does not match the certificate";
  if (SSL_CTX_use_PrivateKey_file(context, file.c_str(), SSL_FILETYPE_PEM) != 1)
    Refuse(ERR_GET_REASON(ERR_peek_last_error()) == X509_R_KEY_VALUES_MISMATCH
               ? kMismatch
               : "Can not use PrivateKey");
  if (SSL_CTX_check_private_key(context) != 1) Refuse(kMismatch);
}

// Clients that return resume their sessions. Where certificates are checked, that needs a session
// context, and no session of another port with other authorities may be valid for this one.
void NameSessions(SSL_CTX* context, const TcpName& name) {
  const std::string files = name.certificate + "\n" + name.authorities;
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned int size = 0;
  // The digest makes names of any length fit: a session context holds at most 32 bytes, just the
  // size of SHA-256.
  if (EVP_Digest(files.data(), files.size(), digest, &size, EVP_sha256(), nullptr) != 1 ||
      SSL_CTX_set_session_id_context(context, digest, size) != 1)
    Refuse("Unable to define Server methods");
}

std::shared_ptr<SSL_CTX> Make(const TcpName& name) {
  const bool serves = name.IsServer();
  std::shared_ptr<SSL_CTX> context(SSL_CTX_new(serves ? TLS_server_method() : TLS_client_method()),
                                   FreeOpenSsl());
  if (!context)
    throw TlsFailure{serves ? "Unable to define Server methods" : "Unable to define Client CTX",
                     true};
  // With partial writes, Send may take only the first part of its bytes. The moving buffer lets a
  // caller repeat a write from another address, as long as the contents are the same.
  SSL_CTX_set_mode(context.get(), SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER |
                                      SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_RELEASE_BUFFERS);
  // Records without data end a call, too: otherwise a peer that sends these without end would keep
  // the program in it.
  SSL_CTX_clear_mode(context.get(), SSL_MODE_AUTO_RETRY);
  if (!name.certificate.empty()) UseCertificate(context.get(), name.certificate);
  // Without CA=, the certificate file also supplies the authorities. If there is neither, a client
  // relies on those of the system.
  const std::string& file = !name.authorities.empty() ? name.authorities : name.certificate;
  const bool anybody = name.authorities == "*";
  // A server without CA= asks its clients for no certificate, even if it has one itself. This
  // return and the next leave OpenSSL's default, under which a failed check doesn't end the
  // handshake.
  if (serves && name.authorities.empty()) return context;
  if (anybody) return context;
  if (serves) NameSessions(context.get(), name);
  const bool hasRead =
      file.empty() ? SSL_CTX_set_default_verify_paths(context.get()) == 1
                   : SSL_CTX_load_verify_locations(context.get(), file.c_str(), nullptr) == 1;
  if (!hasRead) Refuse("Cannot read CA's in certificate");
  // A certificate in the file is trusted by itself, not only as the end of a chain.
  X509_VERIFY_PARAM_set_flags(SSL_CTX_get0_param(context.get()), X509_V_FLAG_PARTIAL_CHAIN);
  // The second flag matters to servers only: without it, a client that sends no certificate at all
  // would be let in.
  SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER | SSL_VERIFY_FAIL_IF_NO_PEER_CERT, nullptr);
  return context;
}

std::string NameText(const X509_NAME* name) {
  std::string text(512, '\0');
  X509_NAME_oneline(name, text.data(), static_cast<int>(text.size()));
  // Going through a C string cuts the text at its terminating zero; otherwise the padding up to
  // 512 characters would remain.
  return text.c_str();
}

std::string TimeText(const ASN1_TIME* time) {
  tm parts{};
  if (ASN1_TIME_to_tm(time, &parts) != 1) return "";
  std::string text(32, '\0');
  text.resize(strftime(text.data(), text.size(), "%Y/%m/%d %H:%M:%S", &parts));
  return text;
}

std::string KeyText(X509* certificate) {
  EVP_PKEY* key = X509_get0_pubkey(certificate);
  if (!key) return "<NO KEY>";
  const int id = EVP_PKEY_base_id(key);
  const std::string type = id == EVP_PKEY_RSA   ? "RSA"
                           : id == EVP_PKEY_DSA ? "DSA"
                           : id == EVP_PKEY_EC  ? "EC"
                                                : "UNK";
  // Gives for example "RSA:2048 bits".
  return type + ":" + std::to_string(EVP_PKEY_bits(key)) + " bits";
}

std::optional<std::string> CertificateFact(X509* certificate, std::string_view name) {
  if (name == "ISSUER") return NameText(X509_get_issuer_name(certificate));
  if (name == "SUBJECT") return NameText(X509_get_subject_name(certificate));
  if (name == "NOT_BEFORE") return TimeText(X509_get0_notBefore(certificate));
  if (name == "NOT_AFTER") return TimeText(X509_get0_notAfter(certificate));
  if (name == "KEYTYPE") return KeyText(certificate);
  return std::nullopt;
}

}  // namespace

std::shared_ptr<SSL_CTX> TlsContexts::For(const TcpName& name) {
  auto version = [](const std::string& file) {
    const auto info = FindFile(file);
    return file + (info ? std::to_string(info->version) : "");
  };
  // The versions are part of the key, so a replaced file leads to a new context, while connections
  // made with the old one keep it alive. Servers and clients never share a context, as their
  // methods differ.
  const std::string key =
      (name.IsServer() ? "S" : "C") + version(name.certificate) + "\n" + version(name.authorities);
  std::shared_ptr<SSL_CTX>& context = made_[key];
  // If Make throws, the entry stays empty, and the next call tries again.
  if (!context) context = Make(name);
  return context;
}

Tls::Tls(std::shared_ptr<SSL_CTX> context, Socket& socket, const TcpName& name)
    : context_(std::move(context)), ssl_(SSL_new(context_.get())), name_(name) {
  // A handshake ends with small packets that get no answer. Without this option, the system would
  // hold back the first data until the peer confirms them, which takes 40 milliseconds.
  socket.Set(Socket::kNoDelay);
  if (!ssl_ || SSL_set_fd(ssl_.get(), socket.Descriptor()) != 1)
    Refuse("Unable to create new SSL connection");
  // SSL_do_handshake serves both sides, so the role has to be set before its first call.
  if (name.IsServer()) {
    SSL_set_accept_state(ssl_.get());
  } else {
    SSL_set_connect_state(ssl_.get());
    // Some servers hang up if the server name is an address.
    if (LookUp(name.host, 0, false).empty())
      SSL_set_tlsext_host_name(ssl_.get(), name.host.c_str());
  }
}

Tls::Progress Tls::Handshake() {
  // SSL_get_error also looks at the error queue. An old entry would turn a mere wish to wait into
  // a failure.
  ERR_clear_error();
  const int result = SSL_do_handshake(ssl_.get());
  if (result == 1) {
    CheckPeer();
    return kDone;
  }
  const int wants = SSL_get_error(ssl_.get(), result);
  if (wants == SSL_ERROR_WANT_READ) return kWantsToRead;
  if (wants == SSL_ERROR_WANT_WRITE) return kWantsToWrite;
  // A rejected certificate is reported first, since its text says more than the general handshake
  // error.
  const long verified = SSL_get_verify_result(ssl_.get());
  if (verified != X509_V_OK)
    throw TlsFailure{std::string("Unable to connect securely: ") +
                     X509_verify_cert_error_string(verified)};
  Refuse("Unable to connect securely");
}

// Requires: the chain has been verified. The name in the certificate must be that of the host,
// unless the certificate itself is listed in the file of authorities.
void Tls::CheckPeer() const {
  // Clients have no host name to compare, so for them the verified chain is enough.
  if (name_.IsServer() || name_.authorities == "*") return;
  X509* certificate = SSL_get0_peer_certificate(ssl_.get());
  const std::string& host = name_.host;
  if (X509_check_host(certificate, host.c_str(), host.size(), 0, nullptr) == 1) return;
  if (X509_check_ip_asc(certificate, host.c_str(), 0) == 1) return;
  // This exception needs CA=. With SECURE=file alone, that file's authorities verify the chain,
  // but the name must still match.
  if (!name_.authorities.empty()) {
    X509_STORE* store = SSL_CTX_get_cert_store(context_.get());
    const STACK_OF(X509_OBJECT)* named = X509_STORE_get0_objects(store);
    for (int i = 0; i < sk_X509_OBJECT_num(named); ++i) {
      // The store may also hold revocation lists, for which this returns null.
      const X509* one = X509_OBJECT_get0_X509(sk_X509_OBJECT_value(named, i));
      if (one && X509_cmp(one, certificate) == 0) return;
    }
  }
  throw TlsFailure{"Unable to connect securely: hostname mismatch"};
}

// Turns OpenSSL's results into those of a socket: a count, nothing if the call must be repeated
// later, or 0 at the end. An end by error also gives 0; only `endedInTime_` tells it from a proper
// one.
std::optional<size_t> Tls::Transferred(int result) {
  if (result > 0) return static_cast<size_t>(result);
  switch (SSL_get_error(ssl_.get(), result)) {
    case SSL_ERROR_WANT_READ:
    case SSL_ERROR_WANT_WRITE:
      return std::nullopt;
    case SSL_ERROR_ZERO_RETURN:
      endedInTime_ = true;
      return 0;
    default:
      ERR_clear_error();
      return 0;
  }
}

std::optional<size_t> Tls::Receive(char* to, size_t room) {
  ERR_clear_error();
  return Transferred(SSL_read(ssl_.get(), to, static_cast<int>(room)));
}

std::optional<size_t> Tls::Send(std::string_view bytes) {
  ERR_clear_error();
  const std::optional<size_t> sent =
      Transferred(SSL_write(ssl_.get(), bytes.data(), static_cast<int>(bytes.size())));
  // Sending can't return 0 for a lost connection, because callers would take it for no progress.
  // `bytes` must not be empty, as OpenSSL leaves a write of length 0 undefined.
  if (sent && *sent == 0) throw OsError(kBrokenPipe);
  return sent;
}

std::optional<std::string> Tls::Fact(std::string_view name) const {
  constexpr std::string_view kPeers = "X509_", kOwn = "MY_X509_";
  if (name == "SSL_CIPHER") {
    std::string text(512, '\0');
    const SSL_CIPHER* cipher = SSL_get_current_cipher(ssl_.get());
    if (!cipher || !SSL_CIPHER_description(cipher, text.data(), static_cast<int>(text.size())))
      return std::nullopt;
    // The padding has to go first, or the line feed that ends OpenSSL's description wouldn't be
    // the last character to trim.
    text = text.c_str();
    return std::string(TrimRight(text, '\n'));
  }
  if (name.starts_with(kOwn)) {
    X509* own = SSL_get_certificate(ssl_.get());
    // "MY_X509_SUBJECT" asks for "SUBJECT" of the own certificate. If there is none, the answer is
    // a text, whereas a missing peer certificate gives no value.
    return own ? CertificateFact(own, name.substr(kOwn.size())) : "<No X509>";
  }
  X509* peer = SSL_get0_peer_certificate(ssl_.get());
  if (!peer || !name.starts_with(kPeers)) return std::nullopt;
  return CertificateFact(peer, name.substr(kPeers.size()));
}

}  // namespace vlt
