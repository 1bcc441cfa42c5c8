import { text } from '@/lib/language/text'
import type { Platform } from '../../platform'
import { entityKind } from '../../workspace/entities/entityRules'
import { notify } from '../../workspace/notifications/notificationsFamily'
import { WEBHOOKS } from '../webhooks/outboundWebhooks'
import { CRM_LINKS } from './crm/leadDelivery'
import { isMakerUnknown } from './integrators'
import { QUENTA_LINKS } from './quenta/quentaLinks'

const TYPE = 'integration_paused'

/** Tells each clinic's owner once which of their connections hear nothing until somebody resumes them. */
export function tellOfRestingConnections(platform: Pick<Platform, 'records'>) {
  const { records } = platform
  const connections = [
    { title: text('Webhooks are paused'), stored: records.of(WEBHOOKS).list({ accessId: null }) },
    { title: text('GoHighLevel is paused'), stored: records.of(CRM_LINKS).list() },
    { title: text('Quenta is paused'), stored: records.of(QUENTA_LINKS).list() },
  ]
  for (const { title, stored } of connections) {
    const resting = stored.filter((connection) => isMakerUnknown(platform, connection))
    for (const ownerId of new Set(resting.map((connection) => connection.ownerId ?? ''))) {
      if (records.of(entityKind('notification')).count({ ownerId, type: TYPE, title }) > 0) continue
      notify(platform, ownerId, {
        type: TYPE,
        title,
        message: text(
          'We don’t know who set this up, and it may learn who visits the clinic. Switch it on again to go on.',
        ),
        actionUrl: '/Dashboard?tab=integrations',
      })
    }
  }
}
