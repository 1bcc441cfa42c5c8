/*
 * Shows the outbound and inbound webhook settings as two tabs in one dialog, with a description
 * that follows the open tab. The outbound state is held here and handed to its panel, because its
 * `isBusy` also has to block closing and switching tabs.
 */
import { Webhook } from 'lucide-react'
import { useState } from 'react'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { useTranslation } from '@/lib/language/translate'
import { IntegrationDialog } from '../pieces/IntegrationDialog'
import { Code, fillIn } from '../pieces/literals'
import { InboundWebhooksPanel } from './inbound/InboundWebhooksPanel'
import { OutboundWebhooksPanel } from './outbound/OutboundWebhooksPanel'
import { useOutboundWebhooks } from './outbound/useOutboundWebhooks'

/** Webhooks both ways. Both tabs stay mounted, so a secret that was just issued outlives a look at the other. */
export default function WebhookConfigurationDialog({ onClose }: { onClose: () => void }) {
  const t = useTranslation()
  // Controlled here because the description and the `hidden` flags depend on it.
  const [tab, setTab] = useState('outbound')
  const outbound = useOutboundWebhooks()
  // `fillIn` receives an element for `{header}`, so the header's name can appear as code within a
  // translated sentence.
  const description =
    tab === 'outbound'
      ? fillIn(
          t(
            'Configure webhooks to receive real-time event notifications. Each request includes an {header} HMAC-SHA256 header.',
          ),
          {
            header: <Code>X-Halvo-Signature</Code>,
          },
        )
      : t('Inbound webhooks let other platforms, like GHL, add registrants to a webinar in Halvo.')
  // `forceMount` keeps both panels in the tree, so `hidden` has to put the inactive one out of
  // sight. A request to close is dropped while an outbound change runs, since `onClose` is called
  // only when `isBusy` is false.
  return (
    <IntegrationDialog
      icon={Webhook}
      title={t('Webhook Configuration')}
      description={description}
      closeLabel={t('Done')}
      className="h-full max-w-3xl"
      onClose={() => outbound.isBusy || onClose()}
    >
      <Tabs value={tab} onValueChange={setTab}>
        <TabsList className="mb-4">
          <TabsTrigger value="outbound" disabled={outbound.isBusy}>
            {t('Outbound')}
          </TabsTrigger>
          <TabsTrigger value="inbound" disabled={outbound.isBusy}>
            {t('Inbound (new)')}
          </TabsTrigger>
        </TabsList>
        <TabsContent forceMount value="outbound" hidden={tab !== 'outbound'}>
          <OutboundWebhooksPanel outbound={outbound} />
        </TabsContent>
        <TabsContent forceMount value="inbound" hidden={tab !== 'inbound'}>
          <InboundWebhooksPanel />
        </TabsContent>
      </Tabs>
    </IntegrationDialog>
  )
}
