/*
 * Checks what somebody has typed to open an account, and stores the account. The checks for name,
 * email and password return the value to go on with, or throw a bad request that names the field.
 * Creating an account runs none of these three, so callers have to pass fields that are already
 * checked. It does refuse a taken address itself, then stores and announces the person in one
 * transaction.
 */
import { isEmailAddress } from '@protocol/emailAddress'
import type { Fields } from '../../ground/http/fields'
import { cleanPersonName } from '../../ground/personName'
import { badRequest, Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { type User, USERS } from './users'

const SHORTEST_NEW_PASSWORD = 10

/** Refuses with the field at fault, so that the page can say it there. */
function refuseField(field: 'name' | 'email' | 'password', message: string): never {
  throw badRequest(message, { errors: [{ field, message }] })
}

export function needNewPassword(password: string): string {
  if (password.length < SHORTEST_NEW_PASSWORD) {
    refuseField('password', `Password must be at least ${SHORTEST_NEW_PASSWORD} characters`)
  }
  return password
}

export function needName(typed: string): string {
  const name = cleanPersonName(typed)
  // The length counts after cleaning, and the cleaned name is what callers get.
  if (name.length < 2 || name.length > 50) refuseField('name', 'Enter your full name, 2 to 50 characters.')
  return name
}

export function needEmail(email: string): string {
  if (!isEmailAddress(email)) refuseField('email', 'Check your email address.')
  return email
}

export function needConsent(body: Fields) {
  if (!body.flag('acceptedTerms') || !body.flag('ageConfirmed')) {
    throw badRequest('Please confirm you are 18 or older and accept the Terms of Service and Privacy Policy.')
  }
}

/** An address belongs to one account. */
export function refuseTakenAddress({ records }: Pick<Platform, 'records'>, email: string): void {
  if (records.of(USERS).find({ email }))
    throw new Refusal(409, 'An account with this email exists already.', { code: 'ACCOUNT_EXISTS', email })
}

/** Adds a person. */
export function createAccount({ records, events }: Platform, fields: User): Stored<User> {
  // No await stands between the lookup of the address and the creation, so no other request in
  // this process can take the address in between.
  const { email, name } = fields
  refuseTakenAddress({ records }, email)
  return records.transaction(() => {
    const user = records.of(USERS).create(fields)
    events.announce('account.created', user.id, { email, name })
    return user
  })
}
