import { text } from '@/lib/language/text'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { needsConfirmation } from '../../workspace/clips/clipFiles'
import { CLIP_LINKS } from '../../workspace/clips/clipRecords'
import { entityKind } from '../../workspace/entities/entityRules'
import { notify } from '../../workspace/notifications/notificationsFamily'
import { WEBHOOKS } from '../webhooks/outboundWebhooks'
import { CRM_LINKS } from './crm/leadDelivery'
import { isMakerUnknown } from './integrators'
import { QUENTA_LINKS } from './quenta/quentaLinks'

const TYPE = 'integration_paused'

const CONNECTIONS = {
  message: text(
    'We don’t know who set this up, and it may learn who visits the clinic. Switch it on again to go on.',
  ),
  actionUrl: '/Dashboard?tab=integrations',
}
const CLIPS = {
  message: text(
    'They may show visits, and we don’t know who made them. Open them again where you share the clip.',
  ),
  actionUrl: '/Dashboard?tab=clips',
}

/** Tells each clinic's owner once what rests until somebody confirms it. */
export function tellOfRestingConnections(platform: Pick<Platform, 'records'>) {
  const { records } = platform
  const ofUnknownMaker = <T extends Stored<{ createdBy?: string }>>(stored: T[]) =>
    stored.filter((connection) => isMakerUnknown(platform, connection))
  const links = ofUnknownMaker(records.of(CLIP_LINKS).list())
  const kinds = [
    {
      ...CONNECTIONS,
      title: text('Webhooks are paused'),
      resting: ofUnknownMaker(records.of(WEBHOOKS).list({ accessId: null })),
    },
    {
      ...CONNECTIONS,
      title: text('GoHighLevel is paused'),
      resting: ofUnknownMaker(records.of(CRM_LINKS).list()),
    },
    {
      ...CONNECTIONS,
      title: text('Quenta is paused'),
      resting: ofUnknownMaker(records.of(QUENTA_LINKS).list()),
    },
    {
      ...CLIPS,
      title: text('Links to clips are closed'),
      resting: links.filter((link) => link.isActive && needsConfirmation(platform, link)),
    },
  ]
  for (const { resting, ...notice } of kinds)
    for (const ownerId of new Set(resting.map((connection) => connection.ownerId ?? ''))) {
      const told = { ownerId, type: TYPE, title: notice.title }
      if (records.of(entityKind('notification')).count(told) === 0)
        notify(platform, ownerId, { ...notice, type: TYPE })
    }
}
