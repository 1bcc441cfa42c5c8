import { DAY_MS } from '@protocol/durations'
import type { UserFilter, UserSort } from '@protocol/staff'
import { listUsersInDeletion } from '../../accounts/deletion/deletionRecord'
import { type User, USERS } from '../../accounts/users/users'
import type { Fields } from '../../ground/http/fields'
import { containing, holding, type Match, noneOf, oneOf, within } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { pageWanted } from '../guard/staffRoutes'
import { showUserRow, SYNTHETIC_TAG } from './staffUsers'

type UserMatch = Match<Stored<User>>

/** Leaves test accounts out. "Is not true" rather than "is missing", so that the order may choose the index. */
export const REAL_USERS: UserMatch = { isSynthetic: noneOf([true]) }

const SORT_FIELDS: Record<UserSort, string> = {
  created_at: 'createdAt',
  last_active: 'lastActiveAt',
  email: 'email',
  full_name: 'name',
  status: 'staffBlock',
}

/** What each filter of the list matches now. */
export const userFilters = ({ clock }: Platform): Record<UserFilter, UserMatch> => ({
  all: {},
  active: { lastActiveAt: within({ from: clock.isoIn(-7 * DAY_MS) }) },
  paused: { staffBlock: 'paused' },
  disabled: { staffBlock: 'disabled' },
  staff: { adminRole: noneOf([null]) },
  partners: { partnerProfile: noneOf([null]) },
})

const pick = <Value>(table: Record<string, Value>, key: string) =>
  Object.hasOwn(table, key) ? table[key] : undefined

/**
 * Users with these words in their name or address. No index helps here, so "any id" makes the store
 * read all of them.
 */
export const namedLike = (words: string): UserMatch => ({
  id: within({}),
  anyOf: [{ email: containing(words) }, { name: containing(words) }],
})

/** One page of the users list. */
export function findUsers(platform: Platform, query: Fields) {
  const users = platform.records.of(USERS)
  const [words, tag] = [query.text('search').trim(), query.text('tag')]
  const match: UserMatch = {
    // Asking for their tag is the way back to an account that was marked as test data by mistake.
    ...(tag.toLowerCase() !== SYNTHETIC_TAG && REAL_USERS),
    ...pick(userFilters(platform), query.text('filter')),
    ...(tag && { staffTags: holding([tag]) }),
    ...(words && namedLike(words)),
  }
  const page = pageWanted(query)
  const orderBy = pick(SORT_FIELDS, query.text('sortBy'))
  const found = users.list(match, { ...page, orderBy, descending: query.text('sortOrder') !== 'asc' })
  const leaving = listUsersInDeletion(platform)
  const staying = found.filter(({ id }) => !leaving.includes(id))
  // A search reads every user. A first page that is not full has counted them already.
  const isWhole = page.skip === 0 && found.length < page.limit
  const total = isWhole ? staying.length : users.count(match) - users.count({ ...match, id: oneOf(leaving) })
  return { users: staying.map(showUserRow), total }
}

/** Every tag in use, in alphabetical order. */
export function listUserTags({ records }: Platform): string[] {
  const tagged = records.of(USERS).list({ staffTags: noneOf([null]) })
  return [...new Set(tagged.flatMap(({ staffTags = [] }) => staffTags))].toSorted((a, b) =>
    a.localeCompare(b),
  )
}
