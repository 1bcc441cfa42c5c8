import type { StageElement } from '@protocol/room/records'
import { apiClient } from '@/lib/api/apiClient'
import { logger } from '@/lib/logging/logger'

/** Elements of packs that are shown as overlays of the room, not on its stage. */
export const RALLY_OVERLAY_KINDS: readonly string[] = [
  'rally_badge',
  'nft_showcase',
  'token_drop',
  'price_tracker',
  'token_balance',
  'wallet_status',
  'mint_counter',
  'gas_tracker',
  'volume_display',
  'community_stats',
  'staking_rewards',
]

const PLACEMENT = { position: { x: 20, y: 20, width: 300, height: 200 }, styling: {}, z_index: 1000 }

/**
 * Hides the room's overlay of this kind, or shows one when none is visible. Returns whether that
 * was stored.
 */
export async function toggleRallyOverlay(roomId: string, { type, data }: StageElement): Promise<boolean> {
  const overlays = apiClient.entities.UserOverlay
  const visible = { room_id: roomId, template_id: type, is_visible: true }
  try {
    const [shown] = await overlays.filter(visible)
    if (shown) await overlays.update(shown.id, { is_visible: false })
    else await overlays.create({ ...visible, ...PLACEMENT, custom_config: data })
    return true
  } catch (error) {
    logger.error('Failed to activate rally overlay:', error)
    return false
  }
}
