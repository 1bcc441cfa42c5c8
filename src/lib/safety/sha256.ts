/** The SHA-256 of the bytes, as 64 lowercase hexadecimal characters. */
export async function digestSha256(bytes: BufferSource): Promise<string> {
  // Browsers keep their own from pages on a plain http address, such as an agency's domain.
  const digest = crypto.subtle
    ? new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))
    : (await import('@noble/hashes/sha2.js')).sha256(viewOf(bytes))
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

const viewOf = (bytes: BufferSource) =>
  ArrayBuffer.isView(bytes)
    ? new Uint8Array(bytes.buffer, bytes.byteOffset, bytes.byteLength)
    : new Uint8Array(bytes)
