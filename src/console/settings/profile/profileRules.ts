/*
 * Holds the checks for passwords, profile fields and photos, apart from the components that use
 * them. The password and profile checks return the first fault with its field, or null, while the
 * photo check returns a plain message. The list of password rules feeds both the live checklist
 * and the submit check, and its order decides which broken rule is reported.
 */
import type { FormFault } from '@/components/forms/useForm'
import { text } from '@/lib/language/translate'

const LONGEST_NAME = 50
const LARGEST_PHOTO_BYTES = 3 * 1024 * 1024

export const PHOTO_TYPES = ['image/jpeg', 'image/png']

/** What a new password must be. The first rule that it breaks is told. */
const PASSWORD_RULES = [
  {
    id: 'length',
    label: text('At least 10 characters'),
    message: text('New password requirement not met: at least 10 characters.'),
    isMet: (password: string) => password.length >= 10,
  },
  {
    id: 'uppercase',
    label: text('One uppercase letter'),
    message: text('New password requirement not met: one uppercase letter.'),
    isMet: (password: string) => /[A-Z]/.test(password),
  },
  {
    id: 'lowercase',
    label: text('One lowercase letter'),
    message: text('New password requirement not met: one lowercase letter.'),
    isMet: (password: string) => /[a-z]/.test(password),
  },
  {
    id: 'number',
    label: text('One number'),
    message: text('New password requirement not met: one number.'),
    isMet: (password: string) => /\d/.test(password),
  },
  {
    id: 'different',
    label: text('Different from current password'),
    message: text('New password must be different from your current password.'),
    // Without the first condition an untouched, empty field would count as different from a typed
    // current password and be ticked off.
    isMet: (password: string, current: string) => password !== '' && password !== current,
  },
]

/** Every password rule, and whether the new password meets it. */
export const evaluatePasswordRules = (newPassword = '', currentPassword = '') =>
  PASSWORD_RULES.map(({ isMet, ...rule }) => ({ ...rule, met: isMet(newPassword, currentPassword) }))

export const EMPTY_PASSWORDS = { oldPassword: '', newPassword: '', confirmPassword: '' }

export function checkPasswords({
  oldPassword,
  newPassword,
  confirmPassword,
}: typeof EMPTY_PASSWORDS): FormFault | null {
  if (!oldPassword) return { field: 'oldPassword', message: text('Current password is required.') }
  // Several rules may be broken at once, but one is told: "abc" breaks length, uppercase and
  // number, and length is reported.
  const broken = evaluatePasswordRules(newPassword, oldPassword).find(({ met }) => !met)
  if (broken) return { field: 'newPassword', message: broken.message }
  if (confirmPassword === newPassword) return null
  return { field: 'confirmPassword', message: text('Passwords do not match. Please try again.') }
}

export function checkProfile({ name, phone }: { name: string; phone: string }): FormFault | null {
  if (!name.trim()) return { field: 'name', message: text('Display name is required.') }
  // Counted without outer spaces, so 50 characters plus a trailing blank still pass and 51 do not.
  if (name.trim().length > LONGEST_NAME)
    return { field: 'name', message: text('Display name cannot be more than 50 characters.') }
  const digits = phone.replace(/\D/g, '').length
  // A blank phone is allowed. Otherwise 7 to 15 digits are needed, and a plus may stand only at
  // the start: "+1 555 000 0000" has 11 digits and passes, while "555+0000000" has 10 but fails
  // the pattern.
  if (!phone.trim() || (digits >= 7 && digits <= 15 && /^[+\d(][\d\s.()-]+$/.test(phone.trim()))) return null
  return { field: 'phone', message: text('Enter a valid phone number (7–15 digits, e.g. +1 555 000 0000).') }
}

/** Why a file cannot be a profile photo; empty when it can. */
export function checkPhoto({ type, size }: Pick<File, 'type' | 'size'>): string {
  if (!PHOTO_TYPES.includes(type)) return text('Profile photo must be a JPG or PNG image.')
  // The limit itself is allowed; one byte more is refused.
  return size > LARGEST_PHOTO_BYTES ? text('Profile photo must be 3 MB or smaller.') : ''
}
