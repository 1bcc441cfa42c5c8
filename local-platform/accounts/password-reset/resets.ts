import { forgetPrograms } from '../../services/connections/automation/forgetPrograms'
import { replacePassword } from '../users/accountPassword'
import { hashPassword, isPassword } from '../users/passwords'
import { hasProvedAddress, proveAddress } from '../users/provedAddress'
import { USERS } from '../users/users'
import { FACTORS, hasNewFactor } from '../second-factor/factors'
import { letter } from '../../ground/letters'
import { digestOf, newSecret, newSixDigits } from '../../ground/oneTimeSecrets'
import { isInvited, openWaitingAccount } from '../invites/invitedAccounts'
import { brandNameOf, findAgency, homeOf, liveSiteOf } from '../../partners/agency/agencies'
import { type ClientMember, findOffer, findUnansweredOffer } from '../../workspace/members/clientMembers'
import type { Platform } from '../../platform'
import { noneOf, within } from '../../ground/storage/conditions'
import { type Stored, recordKind } from '../../ground/storage/records'

interface Reset {
  email: string
  tokenDigest: string
  /** With the token in it, so that a table of a million digests tells nothing. */
  codeDigest: string
  codeSalt: string
  expiresAt: string
  usedAt: string | null
  /** Of the account that the mail offered; whoever sets its password accepts it. */
  offerId?: string
}

export const RESETS = recordKind<Reset>('password-reset', ['email'])

interface Context {
  /** Where the person wanted to go; the doors carry it along. */
  returnTo: string
  isRoleInvite: boolean
  /** The account that a client offers with this mail. */
  offer?: Stored<ClientMember>
  /** The platform's staff have just made the account: its owner has to hear why they are mailed. */
  isNewAccount?: boolean
  /** The platform's staff send it: its reader, who has asked for nothing, is not to ignore it. */
  isByStaff?: boolean
}

const LIFE_MS = 3_600_000

/** Its true owner may find an account that a stranger has furnished. */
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
      const user = users.find({ email })
      const hasPlace = isInvited(platform, email)
      const offered = context.offer ?? findOffer(platform, email)
      // Anybody can invite them to a team as well. Whoever wants that comes from the invite's page.
      const wantsPlace =
        hasPlace && (!offered?.invitedAt || context.isRoleInvite || context.returnTo.startsWith('/invite/'))
      const offer = user ? findUnansweredOffer(platform, user) : context.offer || !wantsPlace ? offered : null
      if (!user && !hasPlace && !offer) return
      const [token, code, codeSalt] = [newSecret(), newSixDigits(), newSecret()]
      // Those that are alive stay: else whoever knows an address could keep its owner from ever using a link.
      resets.removeWhere({ email, expiresAt: within({ before: clock.isoNow() }) })
      resets.create({
        email,
        tokenDigest: digestOf(token),
        codeDigest: digestOf(codeSalt + code),
        codeSalt,
        expiresAt: new Date(clock.now() + LIFE_MS).toISOString(),
        usedAt: null,
        offerId: offer?.id,
      })
      const { name, origin } = homeOf(platform, email)
      const address = linkFor(origin, email, token, context)
      const mail = context.isNewAccount ? welcomeLetter : context.isByStaff ? staffResetLetter : resetLetter
      outbox.send(offer ? offerLetter(platform, offer, code, address) : mail(email, name, code, address))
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
     * Sets the password; whoever knew the old one is out, everywhere. False when the reset was used before. The same
     * password again is no second use: an answer got lost, and the page or the browser itself sent the form again.
     */
    async finish({ id, email }: Stored<Reset>, password: string): Promise<boolean> {
      const passwordHash = await hashPassword(password)
      const reset = resets.get(id)
      if (!reset) return false
      if (reset.usedAt) return isPassword(password, users.find({ email })?.passwordHash)
      return records.together(() => {
        const user = users.find({ email }) ?? openWaitingAccount(platform, email, reset.offerId)
        // The account, or what waited for the address, has gone since the mail went out.
        if (!user) return false
        resets.update(id, { usedAt: clock.isoNow() })
        resets.removeWhere({ email, id: noneOf([id]) })
        // Link and code came by mail.
        proveAddress(platform, user.id)
        // Somebody who knew the old password may have made them.
        const hadPrograms = forgetPrograms(platform, user.id)
        const notes = [
          ...(hadPrograms ? ['Your API keys and connected services have ended with the old password.'] : []),
          ...(hasProvedAddress(user) ? [] : [OPENED_BY_ANYBODY]),
        ]
        // A stranger's phone must not keep the owner of the address out; their own they have had for a while.
        const mayBeStrangers = !hasProvedAddress(user) || hasNewFactor(platform, user)
        if (mayBeStrangers && records.of(FACTORS).removeWhere({ userId: user.id }) > 0)
          notes.push('Sign-in codes have ended, too. You can set them up again in your settings.')
        replacePassword(platform, user, passwordHash, { note: notes.join(' ') })
        return true
      })
    },
  }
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

const resetLetter = resetLetterSaying(
  'If you did not ask for this, ignore this email: your password stays as it is.',
)
const staffResetLetter = resetLetterSaying(
  'Our support team has sent you this email. A new password also confirms that this address is yours.',
)
