import { ACCESS_CHANGED_NOTICE } from '@protocol/teamRoles'
import { roomOfSignIn } from '../../ground/sockets/openSockets'
import type { Platform } from '../../platform'

/** Makes a person's open pages load again what they may see. */
export function tellOfNewAccess({ signIns, sockets }: Platform, userId: string): void {
  for (const { id } of signIns.listOf(userId)) sockets.to(roomOfSignIn(id)).emit(ACCESS_CHANGED_NOTICE)
}
