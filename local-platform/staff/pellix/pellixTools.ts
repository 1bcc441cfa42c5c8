/*
 * Turns a question into Markdown by matching regular expressions. In each tool, inputFor decides
 * whether it applies and extracts its input, and run reads the platform's figures and writes the
 * text. Several tools can match one question. Tables go through markdownTable, which escapes their
 * cells, while text outside a table has to call cell itself.
 */
import { USUAL_STORAGE_RATE_USD } from '@protocol/staffOperations'
import { USERS } from '../../accounts/users/users'
import type { Platform } from '../../platform'
import { listChanges } from '../operations/changelog'
import { readCosts } from '../operations/costs'
import { readStats } from '../overview/readStats'
import { countIssuedRewards } from '../overview/rewardFigures'
import { countListedRooms } from '../overview/usage'
import { namedLike } from '../users/findUsers'
import { showUserRow } from '../users/staffUsers'

/**
 * Something that Pellix can look up. There is no language model: the words of a question decide
 * which tools are used.
 */
export interface PellixTool {
  name: string
  /** The tool's input when a question asks for it; null when it does not. */
  inputFor: (question: string) => Record<string, string> | null
  /** What it found, as Markdown. */
  run: (platform: Platform, input: Record<string, string>) => string | Promise<string>
}

const MAX_USERS = 8
const MAX_CHANGES = 5
const MB = 2 ** 20
const GB = 2 ** 30

/** Names come from customers, so none of their characters may count as Markdown. */
const cell = (value: string | number) =>
  String(value)
    .replace(/\s+/g, ' ')
    .replace(/[\\`*_[\]<>|!#~&]/g, '\\$&')

/** A Markdown table whose first row is its head. */
function markdownTable(head: readonly string[], ...rows: (readonly (string | number)[])[]): string {
  // Heads are escaped like the other rows, so callers pass plain text. The head A, B with the row
  // "x|y", 2 gives "| A | B |", "| --- | --- |" and "| x\|y | 2 |".
  return [head, head.map(() => '---'), ...rows].map((row) => `| ${row.map(cell).join(' | ')} |`).join('\n')
}

/**
 * The expressions must not have the g flag: test would then remember its position between
 * questions and could miss a match.
 */
const whenAsked = (words: RegExp) => (question: string) => (words.test(question) ? {} : null)

/**
 * An email address wins over a name. "Find user Ann Lee?" gives "Ann Lee", as a name ends at
 * punctuation, a line break or 60 characters. "Who is live" gives no name, because the lookahead
 * leaves such questions about a state to other tools.
 */
function readSoughtUser(question: string) {
  const address = /[\w.+-]{1,64}@[\w-]+(\.[\w-]+)*/.exec(question)?.[0]
  const [, name] =
    /\b(?:find|look up|who is(?! (?:paused|disabled|suspended|online|live)\b)|search for)\s+(?:the )?(?:(?:user|customer|account)s? )?(?:named |called )?([^?.!,\n]{2,60})/i.exec(
      question,
    ) ?? []
  const search = (address ?? name)?.trim()
  return search ? { search } : null
}

async function describeUsers(platform: Platform, { search = '' }: Record<string, string>): Promise<string> {
  const users = platform.records.of(USERS)
  // Counted with the same condition as the list below, so 20 matches are announced as 20 with a
  // remark that the first 8 are shown. The limit also bounds the room counts, which take one query
  // per user.
  const total = users.count(namedLike(search))
  if (total === 0) return `No account matches “${cell(search)}”.`
  const rows: (string | number)[][] = []
  for (const user of users.list(namedLike(search), { limit: MAX_USERS })) {
    const { name, email, status, lastLogin } = showUserRow(user)
    const rooms = await countListedRooms(platform, user.id)
    rows.push([name, email, status, rooms, lastLogin?.slice(0, 10) ?? 'never'])
  }
  const found = total === 1 ? 'One account matches' : `${total} accounts match`
  const cut = total > rows.length ? ` These are the first ${rows.length}.` : ''
  return `${found} “${cell(search)}”.${cut}\n\n${markdownTable(['Name', 'Email', 'Status', 'Rooms', 'Last active'], ...rows)}`
}

/**
 * Uses readStats, so the figures agree with the overview, at the price of counting everything
 * there. Uptime and memory are those of this process alone; 100 seconds show as 2 min.
 */
async function describeHealth(platform: Platform): Promise<string> {
  const { users, studio } = await readStats(platform)
  const figures = markdownTable(
    ['Figure', 'Now'],
    ['Running for', `${Math.round(process.uptime() / 60)} min`],
    ['Memory', `${Math.round(process.memoryUsage.rss() / MB)} MB`],
    ['Live sessions', studio.liveRooms],
    ['Failed recordings', studio.failedRecordings],
    ['Users', users.total],
    ['Active today', users.activeToday],
  )
  return `This is how the platform stands.\n\n${figures}`
}

/**
 * The storage price is worked out from the unrounded size, and only the displayed values are
 * rounded. A size of 5 * 2^30 bytes shows as 5.0 GB.
 */
async function describeCosts(platform: Platform): Promise<string> {
  const { today, month } = countIssuedRewards(platform)
  const { tokenPriceUsd, storageBytes, recordingCount } = await readCosts(platform)
  const worth = (rewards: number) => `$${(rewards * tokenPriceUsd).toFixed(2)}`
  const stored = storageBytes / GB
  const figures = markdownTable(
    ['Usage', 'Amount', 'Worth'],
    ['Digital rewards issued today', today, worth(today)],
    ['Digital rewards issued this month', month, worth(month)],
    [
      `Storage, recordings: ${recordingCount}`,
      `${stored.toFixed(1)} GB`,
      `$${(stored * USUAL_STORAGE_RATE_USD).toFixed(2)} a month`,
    ],
  )
  return `No outside service sends this platform a bill. This is what it uses, and what that would cost.\n\n${figures}`
}

/**
 * The start time is that of the running process, so a plain restart moves it as well. A change
 * without a deployment date gets an empty cell.
 */
function describeDeploys(platform: Platform): string {
  const startedAt = new Date(performance.timeOrigin).toUTCString()
  const rows = listChanges(platform)
    .slice(0, MAX_CHANGES)
    .map(({ title, category, deployedAt = '' }) => [title, category, deployedAt.slice(0, 10)])
  const changes = markdownTable(['Change', 'Kind', 'Deployed'], ...rows)
  return `The running release was started on **${startedAt}**. These are its latest changes.\n\n${changes}`
}

/**
 * The order here is the order of the answers. "Find users named Ann" matches both find_user and
 * system_health, because "users" is among the words of the latter.
 */
export const PELLIX_TOOLS: readonly PellixTool[] = [
  { name: 'find_user', inputFor: readSoughtUser, run: describeUsers },
  {
    name: 'system_health',
    inputFor: whenAsked(/\b(health\w*|status|uptime|memory|fail\w*|live|users)\b/i),
    run: describeHealth,
  },
  { name: 'costs', inputFor: whenAsked(/\b(costs?|spen[dt]\w*|rewards?|bills?)\b/i), run: describeCosts },
  {
    name: 'recent_deploys',
    inputFor: whenAsked(/\b(deploy\w*|releas\w*|chang\w*|version|main)\b/i),
    run: describeDeploys,
  },
]
