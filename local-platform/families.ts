import { accountsFamily } from './accounts/accountsFamily'
import { announcementsFamily } from './announcements/announcementsFamily'
import { backgroundsFamily } from './backgrounds/backgroundsFamily'
import { brandingFamily } from './branding/brandingFamily'
import { engagementFamily } from './engagement/engagementFamily'
import { entitiesFamily } from './entities/entitiesFamily'
import { eventsFamily } from './events/eventsFamily'
import { filesFamily } from './files/filesFamily'
import { humanCheckFamily } from './humanCheck/humanCheckFamily'
import { integrationsFamily } from './integrations/integrationsFamily'
import { invitesFamily } from './invites/invitesFamily'
import { liveFamily } from './live/liveFamily'
import { mediaFamily } from './media/mediaFamily'
import { oauthFamily } from './oauth/oauthFamily'
import { passwordResetFamily } from './passwordReset/passwordResetFamily'
import { phoneAppsFamily } from './phoneApps/phoneAppsFamily'
import type { Family } from './platform'
import { referralsFamily } from './referrals/referralsFamily'
import { roomsFamily } from './rooms/roomsFamily'
import { secondFactorFamily } from './secondFactor/secondFactorFamily'
import { signUpFamily } from './signUp/signUpFamily'

/** Everything that the platform answers. They are seeded in this order. */
export const FAMILIES: readonly Family[] = [
  humanCheckFamily,
  accountsFamily,
  secondFactorFamily,
  signUpFamily,
  passwordResetFamily,
  announcementsFamily,
  roomsFamily,
  invitesFamily,
  oauthFamily,
  brandingFamily,
  referralsFamily,
  liveFamily,
  eventsFamily,
  mediaFamily,
  filesFamily,
  integrationsFamily,
  backgroundsFamily,
  engagementFamily,
  phoneAppsFamily,
  entitiesFamily,
]
