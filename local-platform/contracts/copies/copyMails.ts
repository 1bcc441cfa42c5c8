import { contractPdfFileName } from '@protocol/contracts/contractPdfFileName'
import { isContractExpired } from '@protocol/contracts/expiry'
import type { ContractObserver } from '@protocol/contracts/records'
import { cutText } from '@protocol/fields'
import { normalizeTimeZone } from '@/lib/time/timeZones'
import { delayMail, isShutOut, whyNoMail } from '../../accounts/invites/mailLimits'
import { findColleague, hasLeftSince } from '../../accounts/users/colleagues'
import { type User, USERS } from '../../accounts/users/users'
import { describeMoment } from '../../events/mails/eventLetter'
import { normalizeEmail } from '../../ground/http/fields'
import { type Letter, letter } from '../../ground/letters'
import { cleanPersonName } from '../../ground/personName'
import { containing } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { homeOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { WORKSPACES } from '../../workspace/account/workspaces'
import { CONTRACT_FILES } from '../contractFiles'
import { managerAddressOf, writerOf } from '../copyWriters'
import { type RefusalCode, refuseUnless } from '../refusals'
import { signerLinkOf } from '../signing/signerLinks'
import { type CopyEvent, hasSigned, isCompleted, partiesInTurn } from './copyLife'
import { COPIES, type Copy, type Party, type StoredCopy } from './copyRecord'
import { findLostSigner, whyCannotSignNow } from './lostSigner'

/** With names filled in: a message may repeat them hundreds of times, for hundreds of people. */
const LONGEST_MESSAGE = 10_000

export const DEFAULT_SUBJECT = 'Please review and sign {{contract_name}}'

/** A mail in the sender's name; answers go to them. */
export function mailAsSender(platform: Platform, copy: Pick<Copy, 'ownerId' | 'sender'>, content: Letter) {
  const { name: fromName, email: replyTo } = writerOf(platform, copy)
  platform.outbox.send(letter({ fromName, replyTo, ...content }))
}

/** Before mails that somebody sends to addresses of their choice, in their own words: refuses what would flood them. */
export function countMails(
  platform: Platform,
  ownerId: string | null,
  addresses: readonly (string | null | undefined)[],
  kind?: { isNew: boolean },
) {
  const known = addresses.flatMap((address) => (address?.trim() ? normalizeEmail(address) : []))
  for (const address of new Set(known))
    refuseUnless(delayMail(platform, ownerId, address, kind) === 0, whyNotMailed(platform, ownerId))
}

function whyNotMailed(platform: Platform, ownerId: string | null): RefusalCode {
  if (isShutOut(platform, ownerId)) return 'workspace_disabled'
  return whyNoMail(platform, ownerId) ? 'sender_address_unproved' : 'too_many_mails'
}

/** The sender's own time zone, in which they have chosen the end of the link; else their workspace's. */
function zoneOfSender({ records }: Platform, { ownerId, sender }: Pick<Copy, 'ownerId' | 'sender'>): string {
  const ofWorkspace = normalizeTimeZone(records.of(WORKSPACES).find({ ownerId })?.timezone, 'UTC')
  return normalizeTimeZone(records.of(USERS).get(sender.userId)?.timezone, ofWorkspace)
}

/** Signers and guests have typed these names themselves. */
const listNames = (names: readonly string[]) => names.map((name) => cleanPersonName(name, 200)).join(', ')

const fillIn = (text: string, title: string, name: string) =>
  text.replace(/\{\{(contract_name|contractName|recipientName)\}\}/g, (_, key) =>
    key === 'recipientName' ? name : title,
  )

function factsOf(platform: Platform, copy: Omit<Copy, 'creationKey'>, writer: string): Letter['facts'] {
  const { title, sender, expiresAt } = copy
  const end = expiresAt && describeMoment(Date.parse(expiresAt), zoneOfSender(platform, copy))
  return [
    ['Contract', title],
    ['From', [writer, sender.company].filter(Boolean).join(', ')],
    ...(end ? [['Open until', end] as const] : []),
  ]
}

/** Asks a party to sign: a signer by their private link, the host's side in the application. */
export function invite(platform: Platform, copy: StoredCopy, party: Party) {
  if (!party.email) return
  const { title, mail, revision } = copy
  const { name: writer } = writerOf(platform, copy)
  // This must also be true for people who are invited for the first time.
  const changed =
    revision > 1
      ? [
          'The contract was changed after it was first sent. Links and signatures from before no longer count.',
        ]
      : []
  if (party.userId) {
    if (!findColleague(platform, copy.ownerId, party.userId)) return tellOfLostSigner(platform, copy, party)
    const { origin } = homeOf(platform, party.email)
    const address = `${origin}/Dashboard?contractAction=sign&contractCopy=${copy.id}`
    const others = copy.parties.filter((other) => other !== party).map(({ name }) => name)
    return mailAsSender(platform, copy, {
      to: party.email,
      subject: `Your signature is needed: ${title}`,
      lines: [`It is your turn to sign as ${party.roleName}.`, ...changed],
      facts: [
        ['Contract', title],
        ['With', listNames(others)],
      ],
      links: [{ label: 'Review and sign', address }],
    })
  }
  return mailAsSender(platform, copy, {
    to: party.email,
    subject: fillIn(mail.subject, title, party.name),
    lines: [
      cutText(fillIn(mail.message, title, party.name), LONGEST_MESSAGE) ||
        `${writer} asks you to review and sign a contract.`,
      ...changed,
    ],
    facts: factsOf(platform, copy, writer),
    links: [{ label: 'Review and sign', address: signerLinkOf(platform, copy, party) }],
    smallPrint: 'This link is for you alone. We will email you a code to confirm that it is you.',
    files: mail.files,
  })
}

/** To whom a mail for a host goes, in whose name, and where it leads: members of an agency sign in on its site. */
function toHost(platform: Platform, to: string) {
  const { name: fromName, origin } = homeOf(platform, to)
  const links = [{ label: 'Open your contracts', address: `${origin}/Dashboard?tab=signed-contracts` }]
  return { to, fromName, links }
}

/** A copy as its sender knows it: they may have sent the same contract to many people. */
function nameCopy({ title, parties }: Pick<Copy, 'title' | 'parties'>): string {
  const signers = parties.filter(({ kind }) => kind === 'signer').map(({ name }) => name)
  return signers.length > 0 ? `${title}, with ${listNames(signers)}` : title
}

/** Only a new copy can name another person. */
const tellOfLostSigner = (platform: Platform, copy: Copy, { name, roleName }: Party) =>
  platform.outbox.send(
    letter({
      ...toHost(platform, managerAddressOf(platform, copy)),
      subject: `${name} can no longer sign ${copy.title}`,
      lines: [
        `It is their turn to sign as ${roleName}, but they have left your team. Send the contract again:`,
        nameCopy(copy),
      ],
    }),
  )

/** How many contracts a mail names. */
const MAX_NAMED = 50

/**
 * Tells senders when somebody leaves the team before signing: nobody else can sign for them. They hear of it before it
 * is the leaver's turn, so that no client signs what can't be completed.
 */
export function tellOfLostSignatures(platform: Platform, owner: Stored<User>, leaver: Stored<User>) {
  const copies = platform.records.of(COPIES).list({
    ownerId: owner.id,
    isDeleted: false,
    artifact: containing('"none"'),
    parties: containing(`"userId":"${leaver.id}"`),
  })
  const waitingFor = new Map<string, StoredCopy[]>()
  for (const copy of copies) {
    const isAwaited = copy.parties.some(
      ({ userId, roleId }) => userId === leaver.id && !hasSigned(copy, roleId),
    )
    if (!isAwaited || isContractExpired(copy.expiresAt, platform.clock.now())) continue
    const to = copy.sender.userId === leaver.id ? owner.email : managerAddressOf(platform, copy)
    waitingFor.set(to, [...(waitingFor.get(to) ?? []), copy])
  }
  for (const [to, waiting] of waitingFor)
    platform.outbox.send(
      letter({
        ...toHost(platform, to),
        subject: `${leaver.name} can no longer sign ${waiting.length > 1 ? `${waiting.length} contracts` : waiting[0]?.title}`,
        lines: [
          'Their signature is needed, but they have left your team. Send these contracts again, and delete the old ones that nobody has signed:',
          ...waiting.slice(0, MAX_NAMED).map(nameCopy),
        ],
      }),
    )
}

/** Observers get the invitation without a link to sign: one mail for the whole send. */
export function tellObservers(
  platform: Platform,
  copy: Omit<Copy, 'creationKey'>,
  signerNames: readonly string[],
) {
  const { title, mail } = copy
  const { name: writer } = writerOf(platform, copy)
  for (const { name, email } of copy.observers) {
    mailAsSender(platform, copy, {
      to: email,
      subject: fillIn(mail.subject, title, name),
      lines: [
        `${writer} has sent this contract to ${signerNames.join(', ')}. You do not need to sign it.`,
        fillIn(mail.message, title, name),
      ],
      facts: factsOf(platform, copy, writer),
      files: mail.files,
    })
  }
}

/** Counts only signers, as the library does. The sender's side is named when it is its turn. */
function describeProgress(copy: Copy): string[] {
  const signers = copy.parties.filter(({ kind }) => kind === 'signer')
  const signed = signers.filter(({ roleId }) => hasSigned(copy, roleId))
  const next = partiesInTurn(copy).map(({ name }) => name)
  return [
    ...(signers.length > 0 ? [`Signers who have signed: ${signed.length} of ${signers.length}.`] : []),
    `Waiting for ${listNames(next)}.`,
  ]
}

/** What the sender is told of an event; null for nothing. */
function newsOf(platform: Platform, copy: Copy, event: CopyEvent): Pick<Letter, 'subject' | 'lines'> | null {
  const partyOf = (roleId: string) => copy.parties.find((party) => party.roleId === roleId)
  if (event.type === 'requestLink') {
    const subject = `${partyOf(event.roleId)?.name} asked for a new link to ${copy.title}`
    const lost = findLostSigner(platform, copy)
    const advice = lost
      ? `${lost.name} has left your team and can no longer sign. Send the contract again.`
      : 'Their link no longer works. Choose "Resend" in your contracts.'
    return { subject, lines: [advice] }
  }
  if (!copy.mail.notifyHost) return null
  if (event.type === 'propose')
    return {
      subject: `${partyOf(event.roleId)?.name} proposed a change to ${copy.title}`,
      lines: [event.text],
    }
  const signer = event.type === 'sign' && partyOf(event.signature.roleId)
  if (!signer || signer.userId === copy.sender.userId) return null
  return {
    subject: `${signer.name} signed ${copy.title}`,
    lines: isCompleted(copy)
      ? ['Everyone has signed. The signed PDF will be among your contracts in a moment.']
      : describeProgress(copy),
  }
}

export function tellSender(platform: Platform, copy: Copy, event: CopyEvent) {
  const news = newsOf(platform, copy, event)
  const to = managerAddressOf(platform, copy)
  if (news) platform.outbox.send(letter({ ...toHost(platform, to), ...news }))
}

/** Tells signers that their proposal was dismissed. Otherwise they would wait for an answer. */
export function tellProposer(
  platform: Platform,
  copy: StoredCopy,
  { roleId, text }: Copy['proposals'][number],
) {
  const party = copy.parties.find((one) => one.roleId === roleId)
  if (!party?.email) return
  const canSign = !party.userId && whyCannotSignNow(platform, copy, roleId) === null
  mailAsSender(platform, copy, {
    to: party.email,
    subject: `Your proposed change to ${copy.title} was not accepted`,
    lines: [`${writerOf(platform, copy).name} leaves the contract as it is. You proposed:`, text],
    links: canSign ? [{ label: 'Review and sign', address: signerLinkOf(platform, copy, party) }] : [],
  })
}

/** Who may get the signed PDF: each address of a party or an observer, once. */
export const signedCopyAddresses = ({
  parties,
  observers,
}: Pick<Copy, 'parties' | 'observers'>): string[] => [
  ...new Set(
    [...parties, ...observers].flatMap(({ email }: Party | ContractObserver) =>
      email ? [normalizeEmail(email)] : [],
    ),
  ),
]

/** Who is mailed the signed PDF automatically: all but those who have left the workspace's team. */
export function signedCopyReaders(
  platform: Platform,
  { ownerId, createdAt, parties, observers }: StoredCopy,
) {
  const isLost = ({ userId }: Party) => userId !== undefined && !findColleague(platform, ownerId, userId)
  const hasLeft = ({ email }: ContractObserver) =>
    hasLeftSince(platform, ownerId, normalizeEmail(email), createdAt)
  return signedCopyAddresses({
    parties: parties.filter((party) => !isLost(party)),
    observers: observers.filter((observer) => !hasLeft(observer)),
  })
}

export function mailSignedCopy(platform: Platform, copy: Copy, addresses: readonly string[]) {
  const { key } = platform.records.of(CONTRACT_FILES).need(copy.artifact.fileId ?? '')
  for (const to of addresses) {
    mailAsSender(platform, copy, {
      to,
      subject: `Signed: ${copy.title}`,
      lines: ['Everyone has signed. The signed contract is attached; keep it for your records.'],
      facts: [['Signed by', listNames(copy.signatures.map(({ legalName }) => legalName))]],
      smallPrint: `SHA-256 of the PDF: ${copy.artifact.sha256}`,
      files: [{ name: contractPdfFileName(copy.title, 'SIGNED'), key }],
    })
  }
}
