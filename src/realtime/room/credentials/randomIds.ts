const randomBytes = (count: number): number[] => [...crypto.getRandomValues(new Uint8Array(count))]

/** 32 characters that fit into addresses and headers. */
export function makeDeviceId(): string {
  return btoa(String.fromCharCode(...randomBytes(24)))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
}

/** 64 hexadecimal characters. */
export function makeProof(): string {
  return randomBytes(32)
    .map((byte) => byte.toString(16).padStart(2, '0'))
    .join('')
}
