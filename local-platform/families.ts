import { accountFamily } from './workspace/account/accountFamily'
import { accountsFamily } from './accounts/users/accountsFamily'
import { agencyFamily } from './partners/agency/agencyFamily'
import { analyticsFamily } from './workspace/analytics/analyticsFamily'
import { coHostsFamily } from './workspace/cohosts/coHostsFamily'
import { membersFamily } from './workspace/members/membersFamily'
import { teamFamily } from './workspace/team/teamFamily'
import { announcementsFamily } from './staff/announcements/announcementsFamily'
import { assistantFamily } from './assistant/assistantFamily'
import { auctionsFamily } from './commerce/auctions/auctionsFamily'
import { backgroundsFamily } from './workspace/backgrounds/backgroundsFamily'
import { brandingFamily } from './partners/branding/brandingFamily'
import { clipsFamily } from './workspace/clips/clipsFamily'
import { campaignsFamily } from './events/campaigns/campaignsFamily'
import { commerceFamily } from './commerce/commerceFamily'
import { connectionsFamily } from './services/connections/connectionsFamily'
import { contractsFamily } from './contracts/contractsFamily'
import { clinicFamily } from './live/clinic/clinicFamily'
import { dialInFamily } from './services/dial-in/dialInFamily'
import { elementsFamily } from './workspace/elements/elementsFamily'
import { engagementFamily } from './workspace/engagement/engagementFamily'
import { entitiesFamily } from './workspace/entities/entitiesFamily'
import { eventsFamily } from './events/eventsFamily'
import { filesFamily } from './services/files/filesFamily'
import { historyFamily } from './workspace/history/historyFamily'
import { replaysFamily } from './events/replays/replaysFamily'
import { humanCheckFamily } from './accounts/human-check/humanCheckFamily'
import { integrationsFamily } from './services/integrations/integrationsFamily'
import { invitesFamily } from './accounts/invites/invitesFamily'
import { leadsFamily } from './workspace/leads/leadsFamily'
import { liveFamily } from './live/liveFamily'
import { mediaFamily } from './live/media/mediaFamily'
import { notificationsFamily } from './workspace/notifications/notificationsFamily'
import { oauthFamily } from './accounts/oauth/oauthFamily'
import { passwordResetFamily } from './accounts/password-reset/passwordResetFamily'
import { phoneAppsFamily } from './services/phone-apps/phoneAppsFamily'
import type { Family } from './platform'
import { presetsFamily } from './workspace/presets/presetsFamily'
import { recorderFamily } from './services/recorder/recorderFamily'
import { pricesFamily } from './services/prices/pricesFamily'
import { webPagesFamily } from './services/web-pages/webPagesFamily'
import { recordingsFamily } from './workspace/recordings/recordingsFamily'
import { referralsFamily } from './partners/referrals/referralsFamily'
import { rewardsFamily } from './partners/rewards/rewardsFamily'
import { roomsFamily } from './workspace/rooms/roomsFamily'
import { registrantsFamily } from './events/registrants/registrantsFamily'
import { speakersFamily } from './events/speakers/speakersFamily'
import { scheduleFamily } from './events/schedule/scheduleFamily'
import { supportFamily } from './workspace/support/supportFamily'
import { staffFamily } from './staff/staffFamily'
import { streamingFamily } from './services/streaming/streamingFamily'
import { secondFactorFamily } from './accounts/second-factor/secondFactorFamily'
import { signUpFamily } from './accounts/sign-up/signUpFamily'
import { admissionFamily } from './events/admission/admissionFamily'
import { translationFamily } from './services/translation/translationFamily'
import { whiteboardFamily } from './live/whiteboard/whiteboardFamily'
import { scenesFamily } from './workspace/scenes/scenesFamily'
import { brandKitsFamily } from './workspace/brand-kits/brandKitsFamily'

/** All families of the platform, in the order in which they are seeded. */
export const FAMILIES: readonly Family[] = [
  humanCheckFamily,
  accountsFamily,
  secondFactorFamily,
  signUpFamily,
  passwordResetFamily,
  announcementsFamily,
  accountFamily,
  roomsFamily,
  presetsFamily,
  brandKitsFamily,
  scenesFamily,
  notificationsFamily,
  supportFamily,
  invitesFamily,
  oauthFamily,
  brandingFamily,
  referralsFamily,
  rewardsFamily,
  liveFamily,
  clinicFamily,
  eventsFamily,
  scheduleFamily,
  registrantsFamily,
  speakersFamily,
  campaignsFamily,
  recordingsFamily,
  clipsFamily,
  historyFamily,
  assistantFamily,
  replaysFamily,
  admissionFamily,
  streamingFamily,
  recorderFamily,
  mediaFamily,
  whiteboardFamily,
  filesFamily,
  integrationsFamily,
  translationFamily,
  backgroundsFamily,
  elementsFamily,
  engagementFamily,
  leadsFamily,
  connectionsFamily,
  phoneAppsFamily,
  dialInFamily,
  webPagesFamily,
  pricesFamily,
  commerceFamily,
  auctionsFamily,
  contractsFamily,
  teamFamily,
  coHostsFamily,
  membersFamily,
  agencyFamily,
  analyticsFamily,
  staffFamily,
  entitiesFamily,
]
