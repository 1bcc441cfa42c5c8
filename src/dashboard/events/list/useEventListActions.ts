/*
 * Gives the cards of the events list their actions: working out links, copying them, opening the
 * editor and making a page unavailable. The links are computed from an entry whenever a card asks,
 * while the other actions run on a click. Making a page unavailable asks first, then updates the
 * event and has the event queries read again, which moves the entry to its new group.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useNavigate } from 'react-router'
import { textOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { markLiveSeriesOccurrences } from '@/dashboard/sessions/series/markLiveSeriesOccurrences'
import { scheduledSessionStatus } from '@/dashboard/sessions/sessionRecord'
import { sessionStartLinks } from '@/dashboard/sessions/start/sessionStartLinks'
import { useOpenStartLink } from '@/dashboard/sessions/start/useOpenStartLink'
import { apiClient } from '@/lib/api/apiClient'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { useAuth } from '@/lib/session/AuthProvider'
import { serverNow } from '@/lib/time/serverNow'
import { toast } from '@/lib/toasts/toast'
import { eventEditPath, type EventListEntry } from './eventList'

async function copy(link: string, done: string, failed: string) {
  if (await copyTextWithFallback(link)) toast.success(done)
  else toast.error(failed)
}

/** What the cards of the events list can do. */
export function useEventListActions(viewAttendees: (entry: EventListEntry) => void) {
  const t = useTranslation()
  const client = useQueryClient()
  const navigate = useNavigate()
  const { user } = useAuth()
  // Invalidating is awaited as part of the action, so the action lasts until the active event
  // queries have been read again.
  const takeBack = useAction(
    async (id: string) => {
      await apiClient.entities.Event.update(id, { status: 'cancelled' })
      await client.invalidateQueries({ queryKey: ['events'] })
    },
    { done: t('The page is now unavailable.') },
  )
  return {
    viewAttendees,
    goLive: useOpenStartLink(),
    /** Each is empty when there is nowhere to go. */
    linksOf({ raw, session }: EventListEntry) {
      // Only a marked series has a link that names it.
      const [marked] = markLiveSeriesOccurrences(session ? [session] : [])
      // Without a session there is nothing to mark, so links stays undefined and the start link
      // becomes empty.
      const links =
        marked &&
        sessionStartLinks(marked, [], new Date(serverNow()), {
          viewer: user,
          status: scheduledSessionStatus(marked),
        })
      // A join link stored on the entry goes before the one derived from the session.
      const joinLink = textOf(raw.join_link) || links?.shareUrl
      // An empty link skips toPublicAppUrl, so the cards can test for it and hide their button.
      return { startLink: links?.startUrl ?? '', joinLink: joinLink ? toPublicAppUrl(joinLink) : '' }
    },
    copyJoinLink: (link: string) => copy(link, t('Link copied'), t('Could not copy join link')),
    copyRegistration: ({ registrationUrl }: EventListEntry) =>
      copy(registrationUrl, t('Registration link copied'), t('Unable to copy to clipboard')),
    edit: (entry: EventListEntry) => void navigate(eventEditPath(entry)),
    async cancel({ id, title }: EventListEntry) {
      const isSure = await confirmDialog({
        title: text('Make this page unavailable?'),
        description: text(
          'Visitors can no longer register on this page, until you publish it again under Event Landing Pages. The session stays, and so does its own link.',
        ),
        subject: title,
        confirmLabel: text('Make page unavailable'),
        tone: 'danger',
        icon: 'warning',
      })
      // Declining the dialog ends here without a request.
      if (isSure) await takeBack.run(id)
    },
  }
}

/**
 * Taken from the hook itself, so the cards' type follows when an action is added or changed.
 */
export type EventListActions = ReturnType<typeof useEventListActions>
