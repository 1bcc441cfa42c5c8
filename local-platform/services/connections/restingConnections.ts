import { text } from '@/lib/language/text'
import type { Platform } from '../../platform'
import { entityKind } from '../../workspace/entities/entityRules'
import { notify } from '../../workspace/notifications/notificationsFamily'
import { WEBHOOKS } from '../webhooks/outboundWebhooks'
import { CRM_LINKS } from './crm/leadDelivery'
import { isMakerUnknown } from './integrators'
import { QUENTA_LINKS } from './quenta/quentaLinks'

const TYPE = 'integration_paused'

/** Tells each clinic's owner once which of their connections hear nothing until they are confirmed or made again. */
export function tellOfRestingConnections(platform: Pick<Platform, 'records'>) {
  const { records } = platform
  const resting = [
    ...records.of(WEBHOOKS).list({ accessId: null }),
    ...records.of(CRM_LINKS).list(),
    ...records.of(QUENTA_LINKS).list(),
  ].filter((connection) => isMakerUnknown(platform, connection))
  for (const ownerId of new Set(resting.map((connection) => connection.ownerId ?? ''))) {
    if (records.of(entityKind('notification')).count({ ownerId, type: TYPE }) > 0) continue
    notify(platform, ownerId, {
      type: TYPE,
      title: text('Integrations are paused'),
      message: text(
        'Nobody knows who set them up, and they hear of your patients. Switch them on again to go on.',
      ),
      actionUrl: '/Dashboard?tab=integrations',
    })
  }
}
