/*
 * Fills the contract library of the sample workspace and sends its agreements, each left in
 * another state: fully signed, past its expiry, half signed, answered with a proposal, or just
 * sent. Two templates are made first, and every agreement is a copy cast from one of them. The
 * clock, shared with the whole platform, moves to the day of each act before the act is done, so
 * the agreements are worked through strictly one after the other. A draft that was never sent
 * closes the chapter, and the clock stays a day in the past.
 */
import { randomUUID } from 'node:crypto'
import { wait } from '@/lib/async/wait'
import { USERS } from '../../accounts/users/users'
import { keepFile } from '../../contracts/contractFiles'
import { changeCopy } from '../../contracts/copies/changeCopy'
import { COPIES, FINAL_PDF, type StoredCopy } from '../../contracts/copies/copyRecord'
import { FOLDERS, saveTemplate, showDocument } from '../../contracts/library/templates'
import { makeSampleContract, type SamplePaper, sampleSignValue } from '../../contracts/samples/sampleContract'
import { castCopy, prepareDispatch, sendCopy } from '../../contracts/sending/dispatch'
import { saveDraft } from '../../contracts/sending/emailDrafts'
import { readSignature } from '../../contracts/signing/readSignature'
import { CLIENTS } from '../clients'
import type { Story } from '../Story'

const CLOSED_WITH = 'Either side may end this agreement with thirty days of written notice. '

const PAPERS = {
  workshop: {
    name: 'Team workshop',
    terms:
      'Thistlemoor Clay holds a live workshop for the client and sends clay and tools to everybody who takes part, ten days ' +
      'before it begins. The pots that are sent back within a month are glazed and fired. The client pays within thirty days of ' +
      `the invoice. ${CLOSED_WITH}`,
    fees:
      'A workshop of sixty minutes for up to twelve people: 480. Each further person: 24. Clay, tools, glaze and firing are ' +
      'included, and so is the post in both directions. A workshop that is cancelled less than three days before it begins is ' +
      'charged by half. All amounts are net of taxes.',
  },
  tableware: {
    name: 'Tableware supply',
    terms:
      'Thistlemoor Clay makes the tableware that the client has chosen at the Trade Desk, in the glazes of the samples. It is ' +
      'delivered within eight weeks of each order. What breaks on the way is replaced. The client pays within thirty days of ' +
      `each delivery. ${CLOSED_WITH}`,
    fees:
      'A mug: 22. A breakfast bowl: 27. A dinner plate: 31. From sixty pieces on, each costs a tenth less. A glaze of the ' +
      "client's own: 180 once, with three samples. Boxes and delivery are included. All amounts are net of taxes.",
  },
} satisfies Record<string, SamplePaper>

interface Agreement {
  client: keyof typeof CLIENTS
  paper: keyof typeof PAPERS
  sentDaysAgo: number
  /** The roles that have signed, in their order, a day apart. */
  signed?: readonly string[]
  proposal?: string
  expiresAfterDays?: number
}

/**
 * A signature falls at least a day after sending, so the days since sending must exceed the number
 * of signatures. Nothing here has both signatures and a proposal, which the loop below relies on.
 */
const AGREEMENTS: readonly Agreement[] = [
  { client: 'tamsin', paper: 'tableware', sentDaysAgo: 40, signed: ['client', 'host'] },
  { client: 'ravi', paper: 'tableware', sentDaysAgo: 23, expiresAfterDays: 14 },
  { client: 'jonah', paper: 'workshop', sentDaysAgo: 8, signed: ['client'] },
  {
    client: 'marcus',
    paper: 'tableware',
    sentDaysAgo: 5,
    proposal: 'Could we pay within 45 days? Our invoices are approved once a month.',
  },
  { client: 'anouk', paper: 'workshop', sentDaysAgo: 2 },
]

function sign(story: Story, copyId: string, roleId: string) {
  const { platform } = story
  // Read anew for each signature, so that `changeCopy` gets the revision that is stored now and
  // not the one from before an earlier signature.
  const copy = platform.records.of(COPIES).need(copyId)
  const party = copy.parties.find((one) => one.roleId === roleId)
  // A role that the copy doesn't have is passed over in silence: a misspelt role in `AGREEMENTS`
  // shows as a missing signature, not as an error.
  if (!party) return
  const { name, email, userId } = party
  // The party decides the road: one with a user id signs from the account, one without it by the
  // link.
  const signature = readSignature(sampleSignValue(copy.fields, roleId, name, email ?? ''), copy, {
    roleId,
    road: userId ? 'account' : 'link',
    address: '127.0.0.1',
    now: platform.clock.now(),
    hasUploaded: () => false,
  })
  changeCopy(platform, copyId, { type: 'sign', revision: copy.revision, signature })
}

async function addTemplate({ platform, ownerId }: Story, folderId: string, paper: SamplePaper) {
  // The rest of the chapter addresses these two roles by the ids `client` and `host`.
  const roles = [
    { name: 'Client', kind: 'signer' },
    { name: 'Host', kind: 'host' },
  ] as const
  const { pdf, pages, template } = await makeSampleContract(roles, 0, paper)
  // The PDF is kept first, because the template refers to the stored file through its `document`.
  const file = await keepFile(platform, { ownerId, purpose: 'document', pages }, 'contract.pdf', pdf)
  return saveTemplate(platform, ownerId, { ...template, folderId, document: showDocument(file) })
}

/**
 * Waits for the final PDF, because it is dated by the day of the last signature and is written in
 * the background.
 */
async function awaitSignedPdfs({ platform: { due } }: Story) {
  // Returns at once when no final PDF is under way, and otherwise looks again every 20
  // milliseconds.
  while (due.listUnderWay(FINAL_PDF).length > 0) await wait(20)
}

/** Two contracts of the school. The clients have signed them to different degrees. */
export async function addAgreements(story: Story) {
  const { platform, ownerId } = story
  const { records } = platform
  // Before the oldest agreement, sent 40 days ago, so that the templates are older than their
  // copies.
  story.goTo(55)
  const folderId = records.of(FOLDERS).create({ ownerId, name: 'Clients' }).id
  const templates = {
    tableware: await addTemplate(story, folderId, PAPERS.tableware),
    workshop: await addTemplate(story, folderId, PAPERS.workshop),
  }
  const user = records.of(USERS).need(ownerId)

  const send = ({ client, paper, sentDaysAgo, expiresAfterDays }: Agreement): StoredCopy => {
    const { name, company, email } = CLIENTS[client]
    // `atHour` counts from the real present, not from the moved clock. Sent 23 days ago with 14
    // days to sign, a copy expires at noon 9 days ago: still ahead at the time of sending, but
    // past for whoever looks around today. Without a number of days there is no expiry.
    const expiresAt = expiresAfterDays
      ? new Date(story.atHour(expiresAfterDays - sentDaysAgo, 12)).toISOString()
      : null
    // The company is added to the name in a spread copy, so the template that later agreements use
    // keeps its plain name.
    const template = templates[paper]
    const dispatch = prepareDispatch(platform, {
      ownerId,
      user,
      groupId: `email:${records.nextId()}`,
      template: { ...template, name: `${template.name}: ${company}` },
      expiresAt,
      participantRoleId: 'client',
    })
    return sendCopy(platform, castCopy(dispatch, name, [{ roleId: 'client', name, email }]))
  }
  for (const agreement of AGREEMENTS) {
    const { sentDaysAgo, signed = [], proposal: text } = agreement
    story.goTo(sentDaysAgo)
    const { id, revision } = send(agreement)
    for (const [index, roleId] of signed.entries()) {
      // Signatures come at noon on the days after sending: sent 40 days ago, the client signs at
      // 39 and the host at 38.
      story.goTo(sentDaysAgo - 1 - index, 12)
      sign(story, id, roleId)
    }
    // Must come before the next `goTo`, or the clock would move on while a PDF is still being
    // written.
    await awaitSignedPdfs(story)
    if (!text) continue
    story.goTo(sentDaysAgo - 1, 15)
    // This revision dates from the sending. It holds because an agreement with a proposal has no
    // signatures; with both, the copy would have to be read again here.
    changeCopy(platform, id, { type: 'propose', revision, roleId: 'client', proposalId: randomUUID(), text })
  }

  story.goTo(1)
  const { name, email } = CLIENTS.petra
  const next = { id: randomUUID(), roleId: 'client', name, email }
  // The draft names the template together with its revision, as `saveTemplate` returned them.
  const { templateId, templateRevision } = templates.workshop
  const sender = { fromName: user.name, fromEmail: user.email }
  saveDraft(platform, ownerId, {
    setup: { step: 2, templateId, templateRevision, roleId: 'client', people: [next], ...sender },
  })
}
