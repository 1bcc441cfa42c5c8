/** A phone number with its country code, or null. Ten digits alone are a number in the United States. */
export function readPhone(typed: string): string | null {
  const digits = typed.replace(/[\s().-]/g, '')
  const number = /^[2-9]\d{9}$/.test(digits) ? `+1${digits}` : digits.replace(/^1(?=[2-9]\d{9}$)/, '+1')
  return /^\+[1-9]\d{7,14}$/.test(number) ? number : null
}

export const lastFour = (phone: string) => phone.slice(-4)

export const maskPhone = (phone: string) => `••• ••• ${lastFour(phone)}`
