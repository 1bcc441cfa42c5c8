/*
 * Holds the client's member list in the query cache and offers the actions that change it. An
 * action calls the members API and, where the list shows the result, writes it into the cached
 * array instead of reading all pages again. When a change of status fails, the list is read again,
 * since the cached copy may no longer match the server. The two tables at the top tie each change
 * to its request, its expected status and its wording, and both the single and the bulk action
 * draw on them.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { recordOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import * as api from './membersApi'
import type { ClientMember } from './membersApi'

/**
 * Reading and rewriting must use this same key, or changes would not show in the list.
 */
const QUERY_KEY = ['clientMembers']

/** What each change of status sends, leads to, and says. */
const STATUS_CHANGES = {
  flag: { send: api.flagClientMember, status: 'flagged', done: text('{name} is flagged.') },
  unflag: { send: api.unflagClientMember, status: 'active', done: text('The flag of {name} is cleared.') },
  suspend: { send: api.suspendClientMember, status: 'suspended', done: text('{name} is suspended.') },
  reactivate: { send: api.reactivateClientMember, status: 'active', done: text('{name} is active again.') },
} as const

/**
 * Each key here must also be in `STATUS_CHANGES`, where the bulk change finds the request and the
 * expected status. The look of `suspend` also serves the question about a single member.
 */
const BULK_CHANGES = {
  flag: {
    question: text('Flag {count} selected member(s)?'),
    look: { confirmLabel: text('Flag'), cancelLabel: text('Cancel'), tone: 'warning', icon: 'warning' },
    reason: 'Bulk flagged by admin',
  },
  suspend: {
    question: text('Suspend {count} selected member(s)?'),
    look: {
      description: text(
        'They will be signed out and cannot sign in. Their meetings end and none begins, unless colleagues run it.',
      ),
      confirmLabel: text('Suspend'),
      cancelLabel: text('Cancel'),
      icon: 'shield',
    },
    reason: 'Bulk suspended by admin',
  },
} as const

/** A member's status after a change, as the server answers it, else `expected`. */
const statusAfter = (answer: unknown, expected: ClientMember['status']) => {
  // The answer can differ from what was expected: clearing the flag of a member without an account
  // expects "active", but an answer with `hasAccount: false` and no flag gives "waiting".
  const { member } = recordOf(answer)
  return member ? api.normalizeClientMember(member).status : expected
}

/** The client's members, read once for a visit, and what can be done with them. Changes are written into the list. */
export function useMembers() {
  const t = useTranslation()
  const cache = useQueryClient()
  // With an infinite `staleTime` the data never grows old while the page is open, and with a
  // `gcTime` of 0 it is dropped once nothing uses it, so the next visit reads afresh.
  const query = useQuery({
    queryKey: QUERY_KEY,
    // The arrow function keeps the query's context object from landing in the `limit` parameter.
    queryFn: () => api.listAllClientMembers(),
    retry: false,
    staleTime: Infinity,
    gcTime: 0,
  })
  // Before the first read there is no list; the updater then returns undefined, which leaves the
  // cache as it is.
  const rewrite = (change: (members: ClientMember[]) => ClientMember[]) =>
    cache.setQueryData<ClientMember[]>(QUERY_KEY, (members) => members && change(members))
  const update = (id: string, changes: Partial<ClientMember>) =>
    rewrite((members) => members.map((member) => (member.id === id ? { ...member, ...changes } : member)))
  /** Some may be listed already, if the first answer was lost. */
  const add = (added: readonly ClientMember[]) => {
    // Old copies are removed by id before the new ones go on top, last added first: adding A and B
    // to the list C, B gives B, A, C.
    const ids = added.map(({ id }) => id)
    rewrite((members) => [...added.toReversed(), ...members.filter(({ id }) => !ids.includes(id))])
  }

  const changeStatus = useAction(async (member: ClientMember, change: keyof typeof STATUS_CHANGES) => {
    const { id, name, hasAccount } = member
    const { send, status, done } = STATUS_CHANGES[change]
    // Later spreads win, so a member without an account gets their own description in place of the
    // one about being signed out.
    const question = {
      ...BULK_CHANGES.suspend.look,
      title: t('Suspend {name}?', { name }),
      ...(!hasAccount && {
        description: text('They cannot accept their account until you activate them again.'),
      }),
    }
    if (change === 'suspend' && !(await confirmDialog(question))) return
    // The failure is thrown on after the new read has been started, so neither the update nor the
    // success message below runs.
    const answer = await send(id).catch((failure: unknown) => {
      void query.refetch()
      throw failure
    })
    update(id, { status: statusAfter(answer, status) })
    toast.success(t(done, { name }))
  })

  const changeMany = useAction(
    async (ids: readonly string[], change: keyof typeof BULK_CHANGES, onDone: () => void) => {
      const { question, look, reason } = BULK_CHANGES[change]
      const { send, status } = STATUS_CHANGES[change]
      if (!(await confirmDialog({ title: t(question, { count: ids.length }), ...look }))) return
      let done = 0
      // One request at a time, each success written to the list at once. A failure does not stop
      // the rest: with 3 of 5 done, the three rows have changed and the warning says so.
      for (const id of ids) {
        try {
          update(id, { status: statusAfter(await send(id, reason), status) })
          done += 1
        } catch {
          // The message below says how many were updated.
        }
      }
      const tell = done === ids.length ? toast.success : toast.warning
      tell(t('{done} of {count} member(s) updated.', { done, count: ids.length }))
      // The agency may have changed the others meanwhile.
      if (done < ids.length) void query.refetch()
      // Runs after partial success as well, but not when the question was declined.
      onDone()
    },
  )

  const forceLogout = useAction(
    async ({ id, name }: ClientMember) => {
      const question = {
        title: t('Force logout {name}? Their current sessions will be invalidated.', { name }),
        confirmLabel: text('Force Logout'),
        cancelLabel: text('Cancel'),
        tone: 'warning',
        icon: 'warning',
      } as const
      if (!(await confirmDialog(question))) return
      // The list stays untouched, as ending sessions does not change a status.
      await api.forceLogoutMember(id)
      toast.success(t('Session invalidated successfully'))
    },
    { failed: t('Failed to force logout') },
  )

  const sendResetLink = useAction(
    async ({ id }: ClientMember) => {
      await api.sendMemberResetLink(id)
      // The browser's clock stands in for the server's time until the list is read again.
      update(id, { invitedAt: new Date().toISOString() })
    },
    { done: t('Password reset email sent.'), failed: t('Failed to send password reset email') },
  )

  return {
    query,
    add,
    actions: { changeStatus, changeMany, forceLogout, sendResetLink },
  }
}

export type MemberActions = ReturnType<typeof useMembers>['actions']

export interface AddingProps extends Pick<ReturnType<typeof useMembers>, 'add'> {
  /** A request that gets no answer may have added members all the same. */
  readAgain: () => unknown
  onClose: () => void
}
