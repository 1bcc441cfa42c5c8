import type { AnyRecord } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { authApi } from '@/lib/api/authApi'
import { translate, type Translate } from '@/lib/language/translate'
import { matchesSearch } from '@/lib/matchesSearch'
import { localizeDesignedContent } from '../../records/designed/localizeDesignedContent'

/** A set of element templates that the platform offers. */
export interface OverlayPack {
  id: string
  name?: string
  description?: string
  category?: string
  status?: string
  icon_emoji?: string
  theme_colors?: { primary?: string }
}

export interface OverlayTemplate {
  id: string
  pack_id: string
  overlay_type: string
  name?: string
  description?: string
  icon_emoji?: string
  default_config?: AnyRecord
}

const HIDDEN_OVERLAY_PACK_ID = '6944329e1ef8660a2ea29c46'

/** A pack in the host's language. Only the platform's own packs are translated. */
export const localizePack = (pack: OverlayPack, t: Translate): OverlayPack => ({
  ...pack,
  name: pack.name && t(pack.name),
  description: pack.description && t(pack.description),
})

export const packColorOf = (pack: OverlayPack): string => pack.theme_colors?.primary || '#6E3FF3'

/** The packs on offer. */
export const fetchOverlayPacks = async (): Promise<OverlayPack[]> =>
  (await apiClient.entities.OverlayPack.list<OverlayPack>()).filter(
    ({ id, status }) => status !== 'archived' && id !== HIDDEN_OVERLAY_PACK_ID,
  )

/** Whether a pack matches a search in a category, or in "all". */
export const isPackFound = ({ name, description, category }: OverlayPack, search: string, wanted: string) =>
  (wanted === 'all' || category === wanted) && matchesSearch(search, name, description)

/** Puts a pack on the person's list of installed ones, or takes it off; returns the new profile. */
export async function markPackInstalled(packId: string, isInstalled: boolean) {
  const { installed_overlay_packs: before = [] } = await authApi.me()
  const after = isInstalled ? [...new Set([...before, packId])] : before.filter((id) => id !== packId)
  return authApi.updateMe({ installed_overlay_packs: after })
}

/**
 * Copies a pack into a new folder of a room and returns the new profile. After a failure the copied
 * part stays.
 */
export async function installOverlayPack(
  pack: OverlayPack,
  roomId: string | undefined,
  templates: readonly OverlayTemplate[],
) {
  const { ElementFolder, Element } = apiClient.entities
  const folder = await ElementFolder.create({
    room_id: roomId,
    name: pack.name,
    color: packColorOf(pack),
    is_global: false,
  })
  for (const [order, template] of templates.filter(({ pack_id }) => pack_id === pack.id).entries()) {
    const { id, overlay_type: type, name = '', description, icon_emoji, default_config = {} } = template
    const config = localizeDesignedContent(default_config, translate)
    const data = { template_id: id, description, icon_emoji, config, styling: {} }
    await Element.create({
      room_id: roomId,
      folder_id: folder.id,
      type,
      name: translate(name),
      order,
      data,
    })
  }
  return markPackInstalled(pack.id, true)
}
