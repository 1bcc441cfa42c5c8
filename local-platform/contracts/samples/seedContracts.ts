import { randomUUID } from 'node:crypto'
import type { SavedContractTemplate } from '@protocol/contracts/records'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import type { Platform } from '../../platform'
import { keepFile } from '../contractFiles'
import { logCopyActivity } from '../copies/changeCopy'
import { applyCopyEvent } from '../copies/copyLife'
import { COPIES, type Copy } from '../copies/copyRecord'
import { FOLDERS, saveTemplate, showDocument } from '../library/templates'
import { castCopy, prepareDispatch } from '../sending/dispatch'
import { saveDraft } from '../sending/emailDrafts'
import { readSignature } from '../signing/readSignature'
import { makeSampleContract, type SampleRole, sampleSignValue } from './sampleContract'

const HOST: SampleRole = { name: 'Host', kind: 'host' }
const CLIENT: SampleRole = { name: 'Client', kind: 'signer' }

type Story = (copy: Copy, now: number) => Copy

const signedBy =
  (...roleIds: string[]): Story =>
  (sent, now) =>
    sent.parties
      .filter(({ roleId }) => roleIds.includes(roleId))
      .reduce((copy, { roleId, name, email, userId }) => {
        const signing = {
          roleId,
          road: userId ? 'account' : 'link',
          address: '127.0.0.1',
          now,
          hasUploaded: () => false,
        } as const
        const signature = readSignature(
          sampleSignValue(copy.fields, roleId, name, email ?? ''),
          copy,
          signing,
        )
        return applyCopyEvent(copy, { type: 'sign', revision: 1, signature }, now)
      }, sent)

const proposed: Story = (copy, now) => {
  const text = 'Could we pay within 45 days? Our invoices are approved once a month.'
  return applyCopyEvent(
    copy,
    { type: 'propose', revision: 1, roleId: 'client', proposalId: randomUUID(), text },
    now,
  )
}

const expired: Story = (copy, now) => ({ ...copy, expiresAt: new Date(now - 86_400_000).toISOString() })
const signedByAll = signedBy('client', 'host')

/** One group in every state, and copies that stand alone. */
const SENDS: [kind: string, stories: Record<string, Story>][] = [
  [
    'email-shared',
    { 'Yusuf Demir': (copy, now) => ({ ...signedByAll(copy, now), artifact: { status: 'failed' } }) },
  ],
  ['email-shared', { 'Elif Aydın': expired }],
  ['email-shared', { 'Tomás Ferreira': proposed }],
  ['email', { 'Priya Raman': signedByAll, 'Jonas Weber': signedBy('client'), 'Mei Tanaka': (copy) => copy }],
]

const addressOf = (name: string) =>
  `${name
    .normalize('NFD')
    .replace(/[^a-z ]/gi, '')
    .toLowerCase()
    .replace(' ', '.')}@client.example`

/** Stored without mails, so that the outbox starts empty: "Copy signer link" opens each of them. */
function seedCopies(platform: Platform, ownerId: string, template: SavedContractTemplate) {
  const { records, clock } = platform
  const user = records.of(USERS).need(ownerId)
  for (const [kind, stories] of SENDS) {
    const groupId = `${kind}:${records.nextId()}`
    const dispatch = prepareDispatch(platform, {
      ownerId,
      user,
      groupId,
      template,
      expiresAt: null,
      participantRoleId: 'client',
    })
    for (const [name, story] of Object.entries(stories)) {
      const sent = castCopy(dispatch, name, [{ roleId: 'client', name, email: addressOf(name) }])
      const copy = records.of(COPIES).create(story(sent, clock.now()))
      logCopyActivity(platform, copy, 'sent', user.name)
      for (const { legalName } of copy.signatures) logCopyActivity(platform, copy, 'signed', legalName)
    }
  }
}

/** Two templates, a draft, and copies in every state. */
export async function seedContracts(platform: Platform, ownerId: string) {
  const { records } = platform
  const folderId = records.of(FOLDERS).create({ ownerId, name: 'Client agreements' }).id

  async function seedTemplate(name: string, roles: SampleRole[]) {
    const { pdf, pages, template } = await makeSampleContract(roles)
    const document = showDocument(
      await keepFile(platform, { ownerId, purpose: 'document', pages }, 'contract.pdf', pdf),
    )
    return saveTemplate(platform, ownerId, { ...template, name, folderId, document })
  }

  const memberUserId = records.of(TEAM_MEMBERS).find({ ownerId, status: 'active' })?.userId
  const producer: SampleRole[] = memberUserId ? [{ name: 'Producer', kind: 'team', memberUserId }] : []
  await seedTemplate('Sponsorship agreement', [
    CLIENT,
    { name: 'Witness', kind: 'signer' },
    ...producer,
    HOST,
  ])
  const template = await seedTemplate('Services agreement', [CLIENT, HOST])
  seedCopies(platform, ownerId, template)
  const { name: fromName, email: fromEmail } = records.of(USERS).need(ownerId)
  const people = [
    { id: randomUUID(), roleId: 'client', name: 'Amara Okafor', email: addressOf('Amara Okafor') },
  ]
  saveDraft(platform, ownerId, {
    setup: {
      step: 2,
      templateId: template.templateId,
      templateRevision: 1,
      roleId: 'client',
      people,
      fromName,
      fromEmail,
    },
  })
}
