import { useQuery } from '@tanstack/react-query'
import { type AnyRecord, firstText, recordOf } from '@protocol/fields'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { parseColorToHsl } from '@/lib/branding/brandColors'
import { type OwnerBrand, resolveOwnerBranding } from '@/lib/branding/ownerBrand'
import { isGone } from '@/public/model/event-state/eventPageQuery'

const WAITING_ROOM_LOOKUP_REFRESH_MS = 10_000

/** The webinar that somebody comes for; none once the server says that there is none. Only pages that wait keep it fresh. */
export function usePublicWebinar(lookupKey: string, { isKeptFresh = false } = {}) {
  const { data, error, errorUpdateCount, isLoading } = useQuery({
    queryKey: ['waiting-room', lookupKey],
    enabled: lookupKey !== '',
    queryFn: async ({ signal }): Promise<AnyRecord | null> =>
      (await webinarsApi.getPublic(lookupKey, { signal })) ?? null,
    retry: (failures, failure) => failures < 1 && !isGone(failure),
    refetchInterval: ({ state }) => isKeptFresh && !isGone(state.error) && WAITING_ROOM_LOOKUP_REFRESH_MS,
  })
  return {
    webinar: isGone(error) ? null : (data ?? null),
    isLoading: isLoading && errorUpdateCount === 0,
    // A new try forgets the error before it has an answer.
    isInTrouble: data === undefined && errorUpdateCount > 0 && !isGone(error),
  }
}

/** The brand of an event's pages. */
export interface EventBrand {
  owner: OwnerBrand
  /** Missing where the owner has set none. */
  colors?: { primary: string; accent: string }
}

/** The look of a webinar's pages, else that of its room's owner. */
export function readEventBrand(webinar: AnyRecord | null, roomBrand?: unknown): EventBrand {
  const branding = recordOf(webinar?.registration_page_branding)
  const kit = recordOf(branding.resolved_brand_kit)
  const colorOf = (use: string) =>
    [firstText(branding, `custom_${use}_color`), firstText(kit.colors, use)].find(parseColorToHsl)
  const [primary, accent] = [colorOf('primary'), colorOf('accent')]
  return {
    owner: resolveOwnerBranding({ ownerBrand: { ...recordOf(roomBrand), ...branding }, brandKit: kit }),
    ...(primary && { colors: { primary, accent: accent ?? primary } }),
  }
}
