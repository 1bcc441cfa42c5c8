import { humanCheckFamily } from './accounts/human-check/humanCheckFamily'
import { invitesFamily } from './accounts/invites/invitesFamily'
import { oauthFamily } from './accounts/oauth/oauthFamily'
import { passwordResetFamily } from './accounts/password-reset/passwordResetFamily'
import { secondFactorFamily } from './accounts/second-factor/secondFactorFamily'
import { signUpFamily } from './accounts/sign-up/signUpFamily'
import { accountsFamily } from './accounts/users/accountsFamily'
import { assistantFamily } from './assistant/assistantFamily'
import { auctionsFamily } from './commerce/auctions/auctionsFamily'
import { commerceFamily } from './commerce/commerceFamily'
import { contractsFamily } from './contracts/contractsFamily'
import { admissionFamily } from './events/admission/admissionFamily'
import { campaignsFamily } from './events/campaigns/campaignsFamily'
import { eventsFamily } from './events/eventsFamily'
import { registrantsFamily } from './events/registrants/registrantsFamily'
import { replaysFamily } from './events/replays/replaysFamily'
import { scheduleFamily } from './events/schedule/scheduleFamily'
import { speakersFamily } from './events/speakers/speakersFamily'
import { clinicFamily } from './live/clinic/clinicFamily'
import { liveFamily } from './live/liveFamily'
import { mediaFamily } from './live/media/mediaFamily'
import { whiteboardFamily } from './live/whiteboard/whiteboardFamily'
import { agencyFamily } from './partners/agency/agencyFamily'
import { brandingFamily } from './partners/branding/brandingFamily'
import { referralsFamily } from './partners/referrals/referralsFamily'
import { rewardsFamily } from './partners/rewards/rewardsFamily'
import type { Family } from './platform'
import { connectionsFamily } from './services/connections/connectionsFamily'
import { dialInFamily } from './services/dial-in/dialInFamily'
import { filesFamily } from './services/files/filesFamily'
import { integrationsFamily } from './services/integrations/integrationsFamily'
import { phoneAppsFamily } from './services/phone-apps/phoneAppsFamily'
import { pricesFamily } from './services/prices/pricesFamily'
import { recorderFamily } from './services/recorder/recorderFamily'
import { streamingFamily } from './services/streaming/streamingFamily'
import { translationFamily } from './services/translation/translationFamily'
import { webPagesFamily } from './services/web-pages/webPagesFamily'
import { announcementsFamily } from './staff/announcements/announcementsFamily'
import { staffFamily } from './staff/staffFamily'
import { accountFamily } from './workspace/account/accountFamily'
import { analyticsFamily } from './workspace/analytics/analyticsFamily'
import { backgroundsFamily } from './workspace/backgrounds/backgroundsFamily'
import { brandKitsFamily } from './workspace/brand-kits/brandKitsFamily'
import { clipsFamily } from './workspace/clips/clipsFamily'
import { coHostsFamily } from './workspace/cohosts/coHostsFamily'
import { elementsFamily } from './workspace/elements/elementsFamily'
import { engagementFamily } from './workspace/engagement/engagementFamily'
import { entitiesFamily } from './workspace/entities/entitiesFamily'
import { historyFamily } from './workspace/history/historyFamily'
import { leadsFamily } from './workspace/leads/leadsFamily'
import { membersFamily } from './workspace/members/membersFamily'
import { notificationsFamily } from './workspace/notifications/notificationsFamily'
import { presetsFamily } from './workspace/presets/presetsFamily'
import { recordingsFamily } from './workspace/recordings/recordingsFamily'
import { roomsFamily } from './workspace/rooms/roomsFamily'
import { scenesFamily } from './workspace/scenes/scenesFamily'
import { supportFamily } from './workspace/support/supportFamily'
import { teamFamily } from './workspace/team/teamFamily'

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
