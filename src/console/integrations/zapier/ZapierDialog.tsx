/*
 * Shows the state of the Zapier connection, the addresses needed to set it up and, while
 * connected, a button to revoke it. The status comes in as a prop and is turned into one sentence
 * by `describeConnections`. Revoking is left to `useDisconnect`, which gets `onRefresh` from the
 * same props. Nothing is fetched here.
 */
import { Zap } from 'lucide-react'
import type { ZapierStatus } from '@protocol/connections'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { useDisconnect } from '../disconnecting'
import {
  BusyButton,
  type ConnectionDialogProps,
  IntegrationDialog,
  StatusBox,
} from '../pieces/IntegrationDialog'
import { CopyValueCard, publicApiAddress } from '../pieces/literals'

/**
 * Pairs of label and path. The path serves as the React key as well as the end of the copied
 * address, so no two rows may share one. Labels are translated at render, since no translator
 * exists when the module loads.
 */
const ADDRESSES = [
  [text('OAuth authorize'), '/oauth/authorize'],
  [text('OAuth token'), '/oauth/token'],
  [text('Identity test'), '/oauth/me'],
  [text('Zapier API root'), '/v1/zapier'],
] as const

/**
 * The order of the checks matters: an error wins over whatever else the status holds, then comes a
 * status not read yet, then one without connections. Only after these are the counts worded.
 */
function describeConnections(
  t: Translate,
  {
    connected,
    connectionsCount = 0,
    subscriptionsCount = 0,
    error,
  }: Partial<ZapierStatus> & { error?: string },
) {
  if (error) return t('Could not read the status of {name}: {error}', { name: 'Zapier', error })
  // Undefined means that no answer has arrived, which differs from false. Treating both alike
  // would claim that there are no connections while the status is still loading.
  if (connected === undefined) return t('Checking')
  if (!connected) return t('No active Zapier OAuth connections yet.')
  // Each count has its own singular. One connection and no hooks reads '1 active OAuth connection
  // and 0 active hooks', and a count missing from the status is taken as 0.
  return t('{connections} and {hooks}', {
    connections:
      connectionsCount === 1
        ? t('1 active OAuth connection')
        : t('{count} active OAuth connections', { count: connectionsCount }),
    hooks:
      subscriptionsCount === 1
        ? t('1 active hook')
        : t('{count} active hooks', { count: subscriptionsCount }),
  })
}

/**
 * The status defaults to an empty object, so the dialog can open before anything is read: the
 * title then says 'Checking', the box isn't marked well and the revoke button is absent.
 */
export default function ZapierDialog({
  status = {},
  onRefresh,
  onClose,
}: ConnectionDialogProps<ZapierStatus>) {
  const t = useTranslation()
  // The button calls `ask`, not a request, so the question comes before the connections are
  // revoked.
  const revoke = useDisconnect('zapier', onRefresh)
  return (
    <IntegrationDialog
      icon={Zap}
      title={t('Zapier Integration')}
      description={t(
        'Connect Halvo to Zapier with OAuth, polling triggers, REST hooks, and recording/registrant actions.',
      )}
      standInUrl={status.standInUrl}
      onClose={onClose}
      actions={
        status.connected && (
          <BusyButton variant="outline" isBusy={revoke.isBusy} onClick={revoke.ask}>
            {t('Revoke Connections')}
          </BusyButton>
        )
      }
    >
      <StatusBox isWell={status.connected === true} title={describeConnections(t, status)}>
        {t(
          'Zapier starts the connection from the Zap editor. Halvo handles the OAuth redirect and stores issued tokens hashed.',
        )}
      </StatusBox>
      <div className="flex flex-col gap-2">
        {ADDRESSES.map(([label, path]) => (
          <CopyValueCard
            key={path}
            label={t(label)}
            value={publicApiAddress(path)}
            copyLabel={t('Copy {label}', { label: t(label) })}
          />
        ))}
      </div>
      <section className="text-sm">
        <h3 className="font-semibold">{t('Production behavior')}</h3>
        <p className="mt-1 text-muted-foreground">
          {t(
            "Active Zaps belong to the Halvo user who connected them. Their webhook subscriptions fire only for that user's workspace, so one creator cannot receive another creator's meeting or registrant events.",
          )}
        </p>
      </section>
    </IntegrationDialog>
  )
}
