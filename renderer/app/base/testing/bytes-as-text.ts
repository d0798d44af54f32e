// The app's browser has these; Node only from its version 25 on.
Uint8Array.prototype.toBase64 ??= function () {
  return Buffer.from(this).toString('base64')
}
Uint8Array.fromBase64 ??= (text) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0))
