import { text } from '@/lib/language/text'
import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import { USERS } from '../../accounts/users/users'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { needsConfirmation } from '../../workspace/clips/clipFiles'
import { CLIP_LINKS } from '../../workspace/clips/clipRecords'
import { entityKind } from '../../workspace/entities/entityRules'
import { FORM_WEBHOOKS } from '../../workspace/leads/needKnownWebhook'
import { notify } from '../../workspace/notifications/notificationsFamily'
import { STREAMING_DESTINATIONS } from '../streaming/destinations'
import { INTAKES } from '../webhooks/intakes'
import { WEBHOOKS } from '../webhooks/outboundWebhooks'
import { CRM_LINKS } from './crm/leadDelivery'
import { isMakerUnknown } from './integrators'
import { QUENTA_LINKS } from './quenta/quentaLinks'

const TYPE = 'integration_paused'

interface Maker {
  ownerId: string
  /** The user's id, as stored in the connections that they have made. */
  createdBy: string
}

const CONNECTIONS = {
  message: text(
    'We know of nobody here who set this up, and it may learn who visits the clinic. Switch it on again to go on.',
  ),
  actionUrl: '/Dashboard?tab=integrations',
}
const CLIPS = {
  message: text(
    'They may show visits, and we don’t know who made them. Open them again where you share the clip.',
  ),
  actionUrl: '/Dashboard?tab=clips',
}

/**
 * Tells each clinic's owner once which connections are paused until somebody confirms them. For a
 * single colleague, call it whenever they leave or lose rights.
 */
export function tellOfRestingConnections(
  platform: Pick<Platform, 'records'>,
  maker?: Maker,
  { hasLeft = false } = {},
) {
  const { records } = platform
  const ofUnknownMaker = <T extends Stored<{ createdBy?: string }>>(stored: T[]) =>
    stored.filter((one) => isMakerUnknown(platform, hasLeft ? { ...one, createdBy: undefined } : one))
  const links = ofUnknownMaker(records.of(CLIP_LINKS).list(maker))
  const kinds = [
    {
      ...CONNECTIONS,
      title: text('Webhooks are paused'),
      kind: WEBHOOKS,
      resting: ofUnknownMaker(records.of(WEBHOOKS).list({ accessId: null, ...maker })),
    },
    {
      ...CONNECTIONS,
      title: text('GoHighLevel is paused'),
      kind: CRM_LINKS,
      resting: ofUnknownMaker(records.of(CRM_LINKS).list(maker)),
    },
    {
      ...CONNECTIONS,
      title: text('Quenta is paused'),
      kind: QUENTA_LINKS,
      resting: ofUnknownMaker(records.of(QUENTA_LINKS).list(maker)),
    },
    {
      ...CONNECTIONS,
      title: text('Webhooks of forms are paused'),
      kind: FORM_WEBHOOKS,
      resting: ofUnknownMaker(records.of(FORM_WEBHOOKS).list(maker)),
    },
    {
      ...CLIPS,
      title: text('Links to clips are closed'),
      kind: null,
      resting: links.filter((link) => link.isActive && needsConfirmation(platform, link)),
    },
  ]
  for (const { resting, kind, ...notice } of kinds) {
    // Removes the maker, so that the connection stays paused until it is confirmed, even if the
    // maker gets their rights back.
    if (maker && kind)
      for (const { id } of resting)
        records.of<{ createdBy?: string }>(kind).update(id, { createdBy: undefined })
    for (const ownerId of new Set(resting.map((connection) => connection.ownerId ?? ''))) {
      const told = { ownerId, type: TYPE, title: notice.title }
      if (maker || records.of(entityKind('notification')).count(told) === 0)
        notify(platform, ownerId, { ...notice, type: TYPE })
    }
  }
}

/**
 * Tells the owner that somebody who has left or lost rights had made connections or added channels, because
 * these stay and may be the person's own.
 */
export function tellOfKeptConnections({ records }: Pick<Platform, 'records'>, maker: Maker) {
  if (records.of(STREAMING_DESTINATIONS).find(maker))
    notify({ records }, maker.ownerId, {
      type: TYPE,
      title: text('Somebody who has left or lost rights had added stream destinations'),
      message: text('Shows can still go out there, also to channels of their own. Look through the list.'),
      actionUrl: CONNECTIONS.actionUrl,
    })
  const isClinic = isClinicTelehealthAccount(records.of(USERS).get(maker.ownerId))
  // The secret of an inbound webhook also gives access to a registrant's answers. Patients don't
  // register, so these webhooks are never paused.
  const kinds = isClinic ? [INTAKES] : [WEBHOOKS, CRM_LINKS, QUENTA_LINKS, FORM_WEBHOOKS, INTAKES]
  if (!kinds.some((kind) => records.of<{ createdBy?: string }>(kind).find(maker))) return
  notify({ records }, maker.ownerId, {
    type: TYPE,
    title: text('Somebody who has left or lost rights had connected services'),
    message: text(
      'What they set up, also webhooks in forms, still gets what people send you. Look through it.',
    ),
    actionUrl: CONNECTIONS.actionUrl,
  })
}
