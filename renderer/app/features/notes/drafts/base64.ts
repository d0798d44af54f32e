/** A call takes only so many arguments. */
const SLICE_BYTES = 32_768

export function toBase64(bytes: Uint8Array): string {
  let characters = ''
  for (let start = 0; start < bytes.length; start += SLICE_BYTES) {
    // Spreading the bytes takes several times as long, and this runs at every key.
    characters += Reflect.apply(String.fromCharCode, null, bytes.subarray(start, start + SLICE_BYTES))
  }
  return btoa(characters)
}

export function fromBase64(text: string): Uint8Array {
  const characters = atob(text)
  const bytes = new Uint8Array(characters.length)
  for (let index = 0; index < bytes.length; index++) bytes[index] = characters.charCodeAt(index)
  return bytes
}
