import { lazyPage } from '@/lib/lazy/lazyPage'

/**
 * The page's dialogs, opened with `studio.panels.openDialog(name, props)`. Each takes `DialogProps` besides its own,
 * and is loaded when it is first opened.
 */
export const DIALOGS = {
  settings: lazyPage(() => import('../dialogs/StudioSettingsDialog')),
  more: lazyPage(() => import('../toolbar/MoreSheet')),
  phoneCamera: lazyPage(() => import('../phone-app/PhoneCameraSheet')),
  endSession: lazyPage(() => import('../dialogs/EndSessionConfirmDialog')),
  hostTransfer: lazyPage(() => import('../dialogs/HostTransferDialog')),
  support: lazyPage(() => import('../dialogs/SupportDialog')),
  waitingRoomOff: lazyPage(() => import('../dialogs/WaitingRoomOffDialog')),
  startWithGuests: lazyPage(() => import('../dialogs/StartWithGuestsDialog')),
  stillOnAir: lazyPage(() => import('../dialogs/StillOnAirNotice')),
  invite: lazyPage(() => import('../panels/people/StudioInviteDialog')),
  breakouts: lazyPage(() => import('../breakouts/BreakoutsDialog')),
  streaming: lazyPage(() => import('../broadcast/streams/screens/StreamingConfigModal')),
  rtmpIngest: lazyPage(() => import('../broadcast/streams/screens/RtmpIngestModal')),
  tip: lazyPage(() => import('@/audience/money/SendTipModal')),
  textTranslator: lazyPage(() => import('../captions/text-translator/TextTranslatorPanel')),
  chatSummary: lazyPage(() => import('../panels/chat/helpers/StudioChatSummary')),
  roomAssistant: lazyPage(() => import('../panels/chat/helpers/StudioRoomAssistant')),
  rewards: lazyPage(() => import('@/console/rewards/DigitalRewardsPanel')),
  permission: lazyPage(() => import('../permissions/PermissionDialog')),
  broadcast: lazyPage(() => import('../announcements/SessionBroadcastModal')),
}
