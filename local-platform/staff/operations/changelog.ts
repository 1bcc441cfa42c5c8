import type { ChangelogEntry } from '@protocol/staffOperations'
import { text } from '@/lib/language/text'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { RUNNING_DEPLOY } from './deploy'

interface ReleaseNote {
  /** Must never change, because installations remember by it which notes they have. */
  key: string
  category: 'feature' | 'fix' | 'improvement' | 'internal'
  impact: 'major' | 'minor'
  title: string
  summary: string
}

/** What staff should know of each release. New notes go at the end. */
const RELEASE_NOTES: readonly ReleaseNote[] = [
  {
    key: 'meetings',
    category: 'feature',
    impact: 'major',
    title: text('Meetings and webinars'),
    summary: text(
      'Live rooms with chat, breakouts, a whiteboard and stage elements, and registration for events.',
    ),
  },
  {
    key: 'recordings',
    category: 'feature',
    impact: 'major',
    title: text('Recordings, replays and clips'),
    summary: text('Sessions are recorded with their transcript, shared by link and cut into clips.'),
  },
  {
    key: 'referrals',
    category: 'feature',
    impact: 'major',
    title: text('Referrals, rewards and payouts'),
    summary: text(
      'One ledger holds commissions and digital rewards. Staff review each payout before its run.',
    ),
  },
  {
    key: 'audit-log',
    category: 'internal',
    impact: 'minor',
    title: text('Every staff change is audited'),
    summary: text('A change and its entry in the audit log are stored together, or not at all.'),
  },
  {
    key: 'sign-out',
    category: 'improvement',
    impact: 'minor',
    title: text('Ended sessions close at once'),
    summary: text(
      'An open page signs out as soon as its session is ended, without waiting for its next request.',
    ),
  },
]

/** When, and with which commit, a note first ran on this installation. */
const DEPLOYED_NOTES = recordKind<{ key: string; sha?: string; branch?: string }>('deployed-note', ['key'])

/** Notes which of the release notes arrive with this start. */
export function recordDeploy({ records, clock }: Platform) {
  const deployed = records.of(DEPLOYED_NOTES)
  // The sample's story begins weeks ago, when this commit was not there yet.
  const { sha, branch } = clock.aheadMs < 0 ? {} : RUNNING_DEPLOY
  for (const { key } of RELEASE_NOTES) if (!deployed.find({ key })) deployed.create({ key, sha, branch })
}

/** The changes that this installation has got, newest first. */
export const listChanges = ({ records }: Platform): ChangelogEntry[] =>
  records
    .of(DEPLOYED_NOTES)
    .list({}, { descending: true })
    .flatMap(({ id, key, sha, branch, createdAt }) => {
      const note = RELEASE_NOTES.find((one) => one.key === key)
      return note ? { ...note, id, deploySha: sha, deployedAt: createdAt, branch } : []
    })
