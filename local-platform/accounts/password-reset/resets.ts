import { letter } from '../../ground/letters'
import { digestOf, newSecret, newSixDigits } from '../../ground/oneTimeSecrets'
import { noneOf, within } from '../../ground/storage/conditions'
import { type Stored, recordKind } from '../../ground/storage/records'
import { brandNameOf, findAgency, homeOf, liveSiteOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { forgetPrograms } from '../../services/connections/automation/forgetPrograms'
import { type ClientMember, findOffer, findUnansweredOffer } from '../../workspace/members/clientMembers'
import { isInvited, openWaitingAccount } from '../invites/invitedAccounts'
import { FACTORS, hasNewFactor } from '../second-factor/factors'
import { replacePassword } from '../users/accountPassword'
import { hashPassword, isPassword } from '../users/passwords'
import { hasProvedAddress, proveAddress } from '../users/provedAddress'
import { USERS } from '../users/users'

interface Reset {
  email: string
  tokenDigest: string
  /**
   * A digest of code and salt. There are only a million codes, so without the salt a table of
   * digests would reveal them.
   */
  codeDigest: string
  codeSalt: string
  expiresAt: string
  usedAt: string | null
  /** The offer in the mail. Whoever sets the password accepts it. */
  offerId?: string
}

export const RESETS = recordKind<Reset>('password-reset', ['email'])

interface Context {
  /** The page that the person wanted. It opens after the sign-in. */
  returnTo: string
  isRoleInvite: boolean
  /** The account that a client offers with this mail. */
  offer?: Stored<ClientMember>
  /** `welcome` is for an account that the platform's staff have just created. */
  letter?: keyof typeof LETTERS
}

const LIFE_MS = 3_600_000

/**
 * The account may have been opened and set up by a stranger, and its true owner sees it now for the
 * first time.
 */
const OPENED_BY_ANYBODY =
  'Until now nobody had confirmed the address of this account. If you did not open it yourself, look through its team and its integrations, or delete it.'

/** Forgotten passwords: one mail holds a link and a code, and either of them works once. */
export function openResets(platform: Platform) {
  const { clock, outbox, records } = platform
  const resets = records.of(RESETS)
  const users = records.of(USERS)
  const isAlive = ({ expiresAt }: Reset) => Date.parse(expiresAt) > clock.now()

  return {
    send(email: string, context: Context) {
      const offer = findOfferToSend(platform, email, context)
      if (!offer && !users.find({ email }) && !isInvited(platform, email)) return
      const [token, code, codeSalt] = [newSecret(), newSixDigits(), newSecret()]
      // Only expired resets are removed. Otherwise anybody who knows an address could disable its
      // owner's link again and again.
      resets.removeWhere({ email, expiresAt: within({ before: clock.isoNow() }) })
      resets.create({
        email,
        tokenDigest: digestOf(token),
        codeDigest: digestOf(codeSalt + code),
        codeSalt,
        expiresAt: clock.isoIn(LIFE_MS),
        usedAt: null,
        offerId: offer?.id,
      })
      const { name, origin } = homeOf(platform, email)
      const address = linkFor(origin, email, token, context)
      const write = LETTERS[context.letter ?? 'reset']
      outbox.send(offer ? offerLetter(platform, offer, code, address) : write(email, name, code, address))
    },

    /** Only the newest mail's code counts: with many, one would soon be guessed. */
    byCode(email: string, code: string): Stored<Reset> | null {
      const reset = resets.find({ email }, { descending: true })
      return reset && isAlive(reset) && reset.codeDigest === digestOf(reset.codeSalt + code) ? reset : null
    },

    byToken(email: string, token: string): Stored<Reset> | null {
      const reset = resets.find({ email, tokenDigest: digestOf(token) })
      return reset && isAlive(reset) ? reset : null
    },

    /**
     * Sets the password and signs out all other devices. Returns false if the reset was used
     * before.
     * The same password again is accepted: when an answer gets lost, the page or the browser sends
     * the form again.
     */
    async finish({ id, email }: Stored<Reset>, password: string): Promise<boolean> {
      const passwordHash = await hashPassword(password)
      const reset = resets.get(id)
      if (!reset) return false
      if (reset.usedAt) return isPassword(password, users.find({ email })?.passwordHash)
      return records.transaction(() => {
        const user = users.find({ email }) ?? openWaitingAccount(platform, email, reset.offerId)
        // The account, or what waited for the address, has gone since the mail went out.
        if (!user) return false
        resets.update(id, { usedAt: clock.isoNow() })
        resets.removeWhere({ email, id: noneOf([id]) })
        // The link and the code came by mail, so the person reads this address.
        proveAddress(platform, user.id)
        // Somebody who knew the old password may have created API keys and connected services.
        const hadPrograms = forgetPrograms(platform, user.id)
        const notes = [
          ...(hadPrograms ? ['Your API keys and connected services have ended with the old password.'] : []),
          ...(hasProvedAddress(user) ? [] : [OPENED_BY_ANYBODY]),
        ]
        // The phone may be a stranger's, who wants to keep the owner of the address out. One that
        // was set up long ago is the owner's.
        const mayBeStrangers = !hasProvedAddress(user) || hasNewFactor(platform, user)
        if (mayBeStrangers && records.of(FACTORS).removeWhere({ userId: user.id }) > 0)
          notes.push('Sign-in codes have ended, too. You can set them up again in your settings.')
        replacePassword(platform, user, passwordHash, { note: notes.join(' ') })
        return true
      })
    },
  }
}

/** The account that a client offers this person, unless they rather want their place in a team. */
function findOfferToSend(platform: Platform, email: string, { offer, isRoleInvite, returnTo }: Context) {
  const user = platform.records.of(USERS).find({ email })
  if (user) return findUnansweredOffer(platform, user)
  if (offer) return offer
  const found = findOffer(platform, email)
  // Anybody can also invite this person to a team. They only get that place if they come from the
  // invite's page.
  const comesFromInvite = isRoleInvite || returnTo.startsWith('/invite/')
  const wantsPlace = isInvited(platform, email) && (!found?.invitedAt || comesFromInvite)
  return wantsPlace ? null : found
}

function linkFor(origin: string, email: string, token: string, { returnTo, isRoleInvite }: Context): string {
  const query = new URLSearchParams({
    email,
    ...(returnTo && { returnTo }),
    ...(isRoleInvite && { roleInvite: '1' }),
  })
  return `${origin}/ResetPassword?${query}#token=${token}`
}

function offerLetter(platform: Platform, offer: Stored<ClientMember>, code: string, address: string) {
  const clientId = offer.ownerId ?? ''
  const agency = findAgency(platform, clientId)
  const client = agency?.name ?? platform.records.of(USERS).need(clientId).name
  const site = agency && liveSiteOf(platform, agency)
  const fromName = brandNameOf(platform, clientId)
  const seen = agency
    ? 'when and from where you sign in, your rooms and whether one is in use, a list of your recordings, what you write to support and, if you run a clinic, its hand-offs'
    : 'when and from where you sign in, your rooms and whether one is in use'
  return letter({
    to: offer.email,
    fromName,
    subject: `Welcome to ${fromName}`,
    lines: [
      `${client} has added you as a member, so that you can hold meetings in a room of your own.`,
      `Set a password, and the account is yours. Your code is ${code}.`,
      `${client} looks after it: they see ${seen}, and can sign you out or suspend the account.`,
    ],
    links: [
      { label: 'Set your password', address },
      ...(site ? [{ label: 'Where you sign in afterwards', address: site }] : []),
    ],
    smallPrint:
      'Link and code work for one hour. After that, ask for new ones on the sign-in page. If you do not want the account, ignore this email.',
  })
}

const welcomeLetter = (to: string, fromName: string, code: string, address: string) =>
  letter({
    to,
    fromName,
    subject: `Welcome to ${fromName}`,
    lines: [
      'Our team has opened an account for you, so that you can hold meetings and events in a workspace of your own.',
      `Set a password, and you can sign in. Your code is ${code}.`,
    ],
    links: [{ label: 'Set your password', address }],
    smallPrint:
      'Link and code work for one hour. After that, choose “Forgot password?” on the sign-in page. If you do not want the account, ignore this email.',
  })

const resetLetterSaying = (why: string) => (to: string, fromName: string, code: string, address: string) =>
  letter({
    to,
    fromName,
    subject: `Set a new password for ${fromName}`,
    lines: [`Your reset code is ${code}. It works once, for one hour.`, why],
    links: [{ label: 'Set a new password', address }],
  })

const LETTERS = {
  reset: resetLetterSaying('If you did not ask for this, ignore this email: your password stays as it is.'),
  byStaff: resetLetterSaying(
    'Our support team has sent you this email. A new password also confirms that this address is yours.',
  ),
  welcome: welcomeLetter,
}
