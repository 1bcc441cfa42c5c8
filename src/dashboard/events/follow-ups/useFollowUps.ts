/*
 * Loads the campaigns and registrants of one webinar and gives the host's actions on them. Each
 * action writes to the server first and then invalidates the queries it affects, so the lists come
 * from the server and are never patched by hand. A running send also reports its progress through
 * state.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { useDeletedRecord } from '@/components/forms/useDeletedRecord'
import { apiClient } from '@/lib/api/apiClient'
import { askBeforeClosing } from '@/lib/guards/askBeforeClosing'
import { useTranslation } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'
import { toast } from '@/lib/toasts/toast'
import { readAttendees } from '../attendees/attendee'
import { loadRegistrations } from '../attendees/loadEventRegistrations'
import type { CampaignFields, FollowUpCampaign } from './campaign'
import { sendFollowUpCampaign } from './sendFollowUpCampaign'

/** A webinar's campaigns and registrants, and what the host can do with the campaigns. */
export function useFollowUps(folderId: string) {
  const t = useTranslation()
  const client = useQueryClient()
  const { user, reloadUser } = useAuth()
  const stored = apiClient.entities.FollowUpCampaign
  // Null while no send is running. The number done is reported before each mail: with 5 people of
  // whom 2 were reached earlier it goes 2, 3, 4 and never shows 5.
  const [progress, setProgress] = useState<{ done: number; total: number } | null>(null)
  const { deletedId, find } = useDeletedRecord()
  // Matches by the start of the key, so it covers the lists of every webinar in the cache.
  const refresh = (key: string) => client.invalidateQueries({ queryKey: [key] })

  const campaigns = useQuery({
    queryKey: ['followup-campaigns', folderId],
    queryFn: () => stored.filter<FollowUpCampaign>({ folder_id: folderId }),
  })
  const attendees = useQuery({
    queryKey: ['registrations', folderId],
    // The cache holds the registrations as loaded. They become attendees in select, for this
    // hook's reader only.
    queryFn: () => loadRegistrations({ folder_id: folderId }),
    select: readAttendees,
    refetchOnMount: 'always',
  })

  // Creates without an id and updates with one. A failure rejects to the caller, and then there is
  // neither a refresh nor a toast.
  async function save(fields: Partial<CampaignFields>, id?: string) {
    // The folder comes after the fields, so they can't put a new campaign into another webinar.
    await (id ? find(id, stored.update(id, fields)) : stored.create({ ...fields, folder_id: folderId }))
    await refresh('followup-campaigns')
    // After their first campaign, new hosts may have to confirm their address.
    if (!user?.awaitsProof) void reloadUser()
    toast.success(id ? t('Campaign updated') : t('Campaign created'))
  }

  const remove = useAction(
    async (id: string) => {
      await stored.delete(id)
      await refresh('followup-campaigns')
    },
    { done: t('Campaign deleted') },
  )

  const send = useAction(
    async (id: string) => {
      try {
        // Only the id goes in, as the send reads the campaign afresh. The count that comes back
        // includes people reached by an earlier, interrupted try.
        const count = await askBeforeClosing(() =>
          sendFollowUpCampaign({ id }, (done, total) => setProgress({ done, total })),
        )
        toast.success(
          t(count === 1 ? 'Follow-up sent to {count} registrant' : 'Follow-up sent to {count} registrants', {
            count,
          }),
        )
      } finally {
        // Also after a failure: some people have been mailed by then.
        await Promise.all([refresh('followup-campaigns'), refresh('registrations')])
        // Cleared after the refresh, so the progress stays visible until the lists have been
        // renewed.
        setProgress(null)
      }
    },
    { failed: t('Failed to send follow-up emails.') },
  )

  return { campaigns, attendees, deletedId, save, remove, send, progress }
}
