import type { ComponentType } from 'react'
import { lazyPage, preloadablePage } from '@/lib/lazy/lazyPage'
import { loadAhead } from './loadAhead'

/**
 * A dialog that people open in most meetings, or without which an event can't begin: it is there when they do, also
 * after a new release.
 */
function usualDialog<Props extends object>(importDialog: () => Promise<{ default: ComponentType<Props> }>) {
  const { Page, preload } = preloadablePage(importDialog)
  loadAhead(preload)
  return Page
}

/**
 * The page's dialogs, opened with `studio.panels.openDialog(name, props)`. Each takes `DialogProps` besides its own.
 * Most are loaded when they are first opened.
 */
export const DIALOGS = {
  settings: usualDialog(() => import('../dialogs/StudioSettingsDialog')),
  more: usualDialog(() => import('../toolbar/MoreSheet')),
  phoneCamera: lazyPage(() => import('../phone-app/PhoneCameraSheet')),
  endSession: usualDialog(() => import('../dialogs/EndSessionConfirmDialog')),
  hostTransfer: usualDialog(() => import('../dialogs/HostTransferDialog')),
  support: usualDialog(() => import('../dialogs/SupportDialog')),
  waitingRoomOff: usualDialog(() => import('../dialogs/WaitingRoomOffDialog')),
  startEarly: usualDialog(() => import('../dialogs/StartEarlyDialog')),
  startWithGuests: usualDialog(() => import('../dialogs/StartWithGuestsDialog')),
  stillOnAir: lazyPage(() => import('../dialogs/StillOnAirNotice')),
  invite: usualDialog(() => import('../panels/people/StudioInviteDialog')),
  breakouts: usualDialog(() => import('../breakouts/BreakoutsDialog')),
  streaming: lazyPage(() => import('../broadcast/streams/screens/StreamingConfigModal')),
  rtmpIngest: lazyPage(() => import('../broadcast/streams/screens/RtmpIngestModal')),
  tip: lazyPage(() => import('@/audience/money/SendTipModal')),
  textTranslator: lazyPage(() => import('../captions/text-translator/TextTranslatorPanel')),
  chatSummary: lazyPage(() => import('../panels/chat/helpers/StudioChatSummary')),
  roomAssistant: lazyPage(() => import('../panels/chat/helpers/StudioRoomAssistant')),
  rewards: lazyPage(() => import('@/console/rewards/DigitalRewardsPanel')),
  permission: lazyPage(() => import('../permissions/PermissionDialog')),
  broadcast: usualDialog(() => import('../announcements/SessionBroadcastModal')),
  // These are dialogs of the page, not of the sidebar. If the sidebar closes, as in a narrow
  // window, unsaved input isn't lost.
  addScene: lazyPage(() => import('../production/scenes/add/StudioAddScene')),
  scene: lazyPage(() => import('../production/scenes/manager/SceneDialog')),
  soundGenerator: lazyPage(async () => ({
    default: (await import('../production/sounds/AISoundGeneratorDialog')).AISoundGeneratorDialog,
  })),
}
