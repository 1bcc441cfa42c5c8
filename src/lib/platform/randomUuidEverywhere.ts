// Browsers keep `crypto.randomUUID` from pages on plain HTTP, as an agency's domain is on the local platform.
crypto.randomUUID ??= () => {
  const digits = Array.from(crypto.getRandomValues(new Uint8Array(31)), (byte) => byte % 16)
  const take = (count: number) =>
    digits
      .splice(0, count)
      .map((digit) => digit.toString(16))
      .join('')
  const variant = (8 + ((digits.pop() ?? 0) % 4)).toString(16)
  return `${take(8)}-${take(4)}-4${take(3)}-${variant}${take(3)}-${take(12)}`
}
