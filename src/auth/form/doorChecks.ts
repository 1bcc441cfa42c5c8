import type { FormFault } from '@/components/forms/useForm'
import { text } from '@/lib/language/translate'

export const SHORTEST_PASSWORD = 10

const EMAIL = /^[^\s@]+@[^\s@]+$/

/** What is wrong with a typed email address; null when it can be one. */
export function checkEmail(email: string): FormFault | null {
  if (EMAIL.test(email.trim())) return null
  const message = email.trim()
    ? text('Check your email address. It should look like name@example.com.')
    : text('Enter your email address.')
  return { field: 'email', message }
}
