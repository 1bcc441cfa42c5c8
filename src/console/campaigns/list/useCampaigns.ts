/*
 * Reads campaign records and wraps each way of changing them in an action with its own messages.
 * Each write goes through one helper that marks the cached events and sessions as stale, so the
 * list from useCampaigns is read again without being patched by hand. An edit first fetches the
 * newest record and merges the form into it, while creating and copying send a complete new
 * record.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useAction } from '@/components/actions/useAction'
import { useDeletedRecord } from '@/components/forms/useDeletedRecord'
import { SCHEDULED_SESSIONS_QUERY_KEY } from '@/dashboard/sessions/useHostScheduledSessions'
import { apiClient } from '@/lib/api/apiClient'
import { layEditsOver } from '@/lib/forms/layEditsOver'
import { useTranslation } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'
import { getUserId } from '@/lib/session/user'
import { toast } from '@/lib/toasts/toast'
import { CONSOLE_QUERY_RULES } from '../../data/consoleClient'
import {
  buildCampaignCopy,
  buildCampaignEdit,
  buildCampaignPayload,
  type Campaign,
  type CampaignForm,
  campaignIdOf,
  campaignToFormState,
  campaignTitleOf,
  sortOutCampaigns,
} from '../record/campaign'

/**
 * Hides the browser's global Event within this module.
 */
const { Event } = apiClient.entities

/**
 * The empty string stands for "nobody signed in"; the query below stays off as long as it gets
 * one.
 */
const useUserId = () => getUserId(useAuth().user) ?? ''

/** The user's campaigns and the templates that they can use, newest first. */
export function useCampaigns() {
  const userId = useUserId()
  // The user id is part of the key, so the lists of two accounts never share a cache entry. The
  // key starts with "events" because the invalidation after a write matches by that prefix.
  return useQuery({
    ...CONSOLE_QUERY_RULES,
    queryKey: ['events', 'campaigns', userId],
    enabled: userId !== '',
    // Sorting out only filters, so each of the resulting lists keeps the newest-first order asked
    // for here.
    queryFn: async () => sortOutCampaigns(await Event.list('-created_date'), userId),
  })
}

/** What can be done with campaigns. `onSaved` gets a new campaign, or nothing after an edit. */
export function useCampaignActions(onSaved: (created?: Campaign) => void) {
  const t = useTranslation()
  const cache = useQueryClient()
  const userId = useUserId()
  const { deletedId, find } = useDeletedRecord()
  // Also after a failure: the campaign may have been stored, and only the answer lost. A campaign's
  // state is that of its session, which a colleague may have cancelled meanwhile.
  const stored = <Result>(request: Promise<Result>) =>
    request.finally(() => {
      // Not awaited, so an action finishes without waiting for the lists to load again. The result
      // or error of the request passes through finally unchanged.
      void cache.invalidateQueries({ queryKey: ['events'] })
      void cache.invalidateQueries({ queryKey: SCHEDULED_SESSIONS_QUERY_KEY })
    })
  // Takes the form as it is now and as it was when opened; together with the stored record they
  // let the edits be told from what others saved meanwhile.
  const change = async (form: CampaignForm, opened: CampaignForm) => {
    const newest = await find(form.id, Event.get(form.id))
    // Without a newest record the form is stored as it stands, and the empty record below makes
    // the current user the owner.
    const current = newest ? layEditsOver(campaignToFormState(newest), form, opened) : form
    // Only the update is wrapped: if the read before it fails, nothing was written and no cache
    // needs refreshing.
    return stored(Event.update(form.id, buildCampaignEdit(current, userId, newest ?? {})))
  }
  const saveAsTemplate = async (source: Campaign) => {
    // A failure throws here, so the success message below is never reached and the action's own
    // failure text applies.
    await stored(Event.create(buildCampaignCopy(source, userId, 'Template')))
    toast.success(t('Saved “{name}” as a reusable template', { name: campaignTitleOf(source) }), {
      description: t('Find it under Templates. Your campaign list is unchanged.'),
    })
  }
  return {
    deletedId,
    create: useAction((form: CampaignForm) => stored(Event.create(buildCampaignPayload(form, userId))), {
      done: t('Campaign created'),
      failed: t('Unable to save campaign. Please try again.'),
      onDone: onSaved,
    }),
    update: useAction(change, {
      done: t('Campaign updated'),
      failed: t('Unable to update campaign. Please try again.'),
      // Wrapped so that no argument gets through. Passed on directly, as in create, onSaved could
      // take the edited campaign for a new one.
      onDone: () => onSaved(),
    }),
    duplicate: useAction(
      (source: Campaign) => stored(Event.create(buildCampaignCopy(source, userId, 'Copy'))),
      {
        done: t('Campaign duplicated'),
        failed: t('Unable to duplicate campaign.'),
      },
    ),
    saveAsTemplate: useAction(saveAsTemplate, { failed: t('Unable to save as template.') }),
    remove: useAction((campaign: Campaign) => stored(Event.delete(campaignIdOf(campaign))), {
      done: t('Campaign deleted'),
      failed: t('Unable to delete campaign.'),
    }),
  }
}

export type CampaignActions = ReturnType<typeof useCampaignActions>
