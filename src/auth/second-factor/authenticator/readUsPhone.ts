/** How many digits a number has, whatever stands between them. */
export const countDigits = (typed: string): number => typed.replace(/\D/g, '').length

/** A United States number as texts are sent to it; null for one that can't be. */
export function readUsPhone(typed: string): string | null {
  const digits = typed.replace(/\D/g, '').replace(/^1(?=\d{10}$)/, '')
  return /^[2-9]\d{2}[2-9]\d{6}$/.test(digits) ? `+1${digits}` : null
}
