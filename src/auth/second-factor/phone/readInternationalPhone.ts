/** A number with plus sign and country code in the form that texts are sent to; null for any other. */
export function readInternationalPhone(typed: string): string | null {
  // "+44 (0)20 …" names the zero that only calls inside the country need.
  const number = typed.replace('(0)', '').replace(/[\s().\-‐-–/]/g, '')
  return /^\+[1-9]\d{7,14}$/.test(number) ? number : null
}
