import { randomUUID } from 'node:crypto'
import { USERS } from '../../accounts/users/users'
import { keepFile } from '../../contracts/contractFiles'
import { changeCopy } from '../../contracts/copies/changeCopy'
import { COPIES, type StoredCopy } from '../../contracts/copies/copyRecord'
import { FOLDERS, saveTemplate, showDocument } from '../../contracts/library/templates'
import { makeSampleContract, sampleSignValue } from '../../contracts/samples/sampleContract'
import { castCopy, prepareDispatch, sendCopy } from '../../contracts/sending/dispatch'
import { saveDraft } from '../../contracts/sending/emailDrafts'
import { readSignature } from '../../contracts/signing/readSignature'
import type { Story } from '../Story'

interface Agreement {
  name: string
  email: string
  sentDaysAgo: number
  /** The roles that have signed, in their order, a day apart. */
  signed?: readonly string[]
  proposal?: string
  expiresAfterDays?: number
}

const AGREEMENTS: readonly Agreement[] = [
  { name: 'Tamsin Cole', email: 'tamsin@harrowlane.example', sentDaysAgo: 46, signed: ['client', 'host'] },
  { name: 'Ravi Menon', email: 'ravi@saltings.example', sentDaysAgo: 23, expiresAfterDays: 14 },
  { name: 'Jonah Feld', email: 'jonah@feld.example', sentDaysAgo: 8, signed: ['client'] },
  {
    name: 'Marcus Ode',
    email: 'marcus@brightwater.example',
    sentDaysAgo: 5,
    proposal: 'Could we pay within 45 days? Our invoices are approved once a month.',
  },
  { name: 'Anouk Visser', email: 'anouk@quietspoon.example', sentDaysAgo: 2 },
]

function sign(story: Story, copyId: string, roleId: string) {
  const { platform } = story
  const copy = platform.records.of(COPIES).need(copyId)
  const party = copy.parties.find((one) => one.roleId === roleId)
  if (!party) return
  const { name, email, userId } = party
  const signature = readSignature(sampleSignValue(copy.fields, roleId, name, email ?? ''), copy, {
    roleId,
    road: userId ? 'account' : 'link',
    address: '127.0.0.1',
    now: platform.clock.now(),
    hasUploaded: () => false,
  })
  changeCopy(platform, copyId, { type: 'sign', revision: copy.revision, signature })
}

/** One template for live workshops, sent to clients who stand at different points. */
export async function addAgreements(story: Story) {
  const { platform, ownerId } = story
  const { records } = platform
  story.goTo(55)
  const folderId = records.of(FOLDERS).create({ ownerId, name: 'Workshops for teams' }).id
  const {
    pdf,
    pages,
    template: sample,
  } = await makeSampleContract([
    { name: 'Client', kind: 'signer' },
    { name: 'Host', kind: 'host' },
  ])
  const file = await keepFile(platform, { ownerId, purpose: 'document', pages }, 'contract.pdf', pdf)
  const template = saveTemplate(platform, ownerId, { ...sample, folderId, document: showDocument(file) })
  const user = records.of(USERS).need(ownerId)

  const send = ({ name, email, sentDaysAgo, expiresAfterDays }: Agreement): StoredCopy => {
    const expiresAt = expiresAfterDays
      ? new Date(story.atHour(expiresAfterDays - sentDaysAgo, 12)).toISOString()
      : null
    const groupId = `email:${records.nextId()}`
    const dispatch = prepareDispatch(platform, {
      ownerId,
      user,
      groupId,
      template,
      expiresAt,
      participantRoleId: 'client',
    })
    return sendCopy(platform, castCopy(dispatch, name, [{ roleId: 'client', name, email }]))
  }
  for (const agreement of AGREEMENTS) {
    const { sentDaysAgo, signed = [], proposal: text } = agreement
    story.goTo(sentDaysAgo)
    const { id, revision } = send(agreement)
    for (const [place, roleId] of signed.entries()) {
      story.goTo(sentDaysAgo - 1 - place, 12)
      sign(story, id, roleId)
    }
    if (!text) continue
    story.goTo(sentDaysAgo - 1, 15)
    changeCopy(platform, id, { type: 'propose', revision, roleId: 'client', proposalId: randomUUID(), text })
  }

  story.goTo(1)
  const next = { id: randomUUID(), roleId: 'client', name: 'Petra Lund', email: 'petra@example.com' }
  const { templateId, templateRevision } = template
  const sender = { fromName: user.name, fromEmail: user.email }
  saveDraft(platform, ownerId, {
    setup: { step: 2, templateId, templateRevision, roleId: 'client', people: [next], ...sender },
  })
}
