/*
 * Combines the queries for the profile, the packs and the templates with the two actions that
 * change what is installed. Both actions put the profile they get back into the query cache, from
 * which the installed ids are read, so no further request is needed. Installing also adds to the
 * room and therefore ends by reloading the library store.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useAction } from '@/components/actions/useAction'
import { apiClient } from '@/lib/api/apiClient'
import { isForbiddenError } from '@/lib/api/ApiError'
import { authApi } from '@/lib/api/authApi'
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import type { ElementLibraryStore } from '../../library/ElementLibraryStore'
import {
  fetchOverlayPacks,
  installOverlayPack,
  markPackInstalled,
  type OverlayPack,
  type OverlayTemplate,
} from './overlayPacks'

const USER_KEY = ['currentUser']
/**
 * Shared by the hook's query and the install, so both use one cache entry. With a `staleTime` of
 * 0, `fetchQuery` asks the server again even if a list is cached.
 */
const TEMPLATES_QUERY = {
  queryKey: ['overlayTemplates'],
  queryFn: () => apiClient.entities.OverlayTemplate.list<OverlayTemplate>(),
  staleTime: 0,
}

function reportFailedInstall(error: unknown): void {
  logger.error('[ElementMarketplace] Install failed:', error)
  if (isForbiddenError(error))
    toast.error(translate("You don't have permission to do that"), {
      description: translate('Only the room owner or a same-account teammate can install elements here.'),
    })
  else
    toast.error(translate('Could not install this pack'), {
      description: translate('Something went wrong. Please try again.'),
    })
}

/** The packs on offer, which of them the person has installed, and how that changes. */
export function useMarketplace(store: ElementLibraryStore) {
  const cache = useQueryClient()
  const user = useQuery({ queryKey: USER_KEY, queryFn: () => authApi.me() })
  const packs = useQuery({ queryKey: ['overlayPacks'], queryFn: fetchOverlayPacks })
  const templates = useQuery(TEMPLATES_QUERY)

  const install = useAction(async (pack: OverlayPack) => {
    if (!store.mayChange()) return
    try {
      // The templates are awaited before the call begins, so if they cannot be fetched no folder
      // has been created yet.
      const profile = await installOverlayPack(
        pack,
        store.source.roomId,
        await cache.fetchQuery(TEMPLATES_QUERY),
      )
      cache.setQueryData(USER_KEY, profile)
      toast.success(translate('Pack installed into your room'))
    } catch (error) {
      // Caught here and not thrown on, so that the reload below still runs.
      reportFailedInstall(error)
    }
    // Also after a failure: the host must see a half installed pack, or they install it twice.
    await store.reload()
  })

  const uninstall = useAction(async ({ id, name }: OverlayPack) => {
    // Wraps the failure in a message for the host and keeps the original as its cause; the
    // rejection goes on to `useAction`.
    const profile = await markPackInstalled(id, false).catch((cause: unknown) => {
      throw new Error(translate('Could not remove {name}. Please try again.', { name }), { cause })
    })
    cache.setQueryData(USER_KEY, profile)
    toast.success(translate('Pack removed from your installed list'))
  })

  // The ids are an empty list until the profile has loaded.
  return { packs, templates, installedIds: user.data?.installed_overlay_packs ?? [], install, uninstall }
}
