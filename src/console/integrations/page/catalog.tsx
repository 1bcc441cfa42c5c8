/*
 * Lists what a workspace can link and supplies the components that bring each entry to life. For a
 * linked service, one query per provider feeds both the card and the dialog: the status is
 * described as a card state, a press opens the dialog or reads again, and connecting or
 * disconnecting ends in a refetch that updates both. Tools without a status get a simpler card.
 * The page takes the resulting categories and filters them by role.
 */
import { useQuery } from '@tanstack/react-query'
import {
  BrainCircuit,
  CalendarDays,
  Contact,
  CreditCard,
  KeyRound,
  type LucideIcon,
  Radio,
  Users,
  Webhook,
  Workflow,
  Zap,
} from 'lucide-react'
import { type ComponentType, type ReactNode, Suspense, useState } from 'react'
import { describeFailure } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import type { StripeConnectStatus } from '@/elements/records/selling/commerce'
import { text, useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { CONSOLE_QUERY_RULES } from '../../data/consoleClient'
import { stripeConnectApi } from '../../monetize/payment-account/stripeConnectApi'
import { useConsoleAddress } from '../../navigation/useConsoleAddress'
import { calendarApi, goHighLevelApi, quentaApi, zapierApi } from '../connectionApis'
import { type LinkedProvider, useDisconnect } from '../disconnecting'
import type { ConnectionDialogProps } from '../pieces/IntegrationDialog'
import { StreamDestinationCards } from '../stream-destinations/StreamDestinationCards'
import {
  type CardState,
  CHECKING,
  describeCalendarCard,
  describeGoHighLevelCard,
  describeQuentaCard,
  describeStripeCard,
  describeZapierCard,
} from './cardStates'
import { IconTile, IntegrationCard } from './IntegrationCard'

interface CardFace {
  /**
   * A linked service shows its name as written, being a brand, while a tool's name is translated.
   */
  name: string
  description: string
  icon: LucideIcon
  color: string
}

interface ServiceCardProps<Status> extends CardFace {
  /**
   * Serves as the key of the query, as the entry in the table of disconnections and as the action
   * in the address, so the three have to agree.
   */
  provider: LinkedProvider
  /** A status that could not be read has no member but `error`. */
  getStatus: () => Promise<Partial<Status>>
  /**
   * Must cope with a status in which all members but error are missing.
   */
  describe: (status: Partial<Status> & { error?: string }) => CardState
  Dialog: ComponentType<ConnectionDialogProps<Partial<Status>>>
}

/** A service that the workspace links. Its own pages lead back to its dialog with `action=<provider>`. */
function ServiceCard<Status>({ provider, getStatus, describe, Dialog, ...face }: ServiceCardProps<Status>) {
  const t = useTranslation()
  // The address can open the dialog too: with action=stripe_connect, the Stripe card shows its
  // dialog without a press.
  const { action, consumeAction } = useConsoleAddress()
  const [isAsked, setAsked] = useState(false)
  // staleTime stands after the shared rules in order to override them. With 0, a cached status is
  // read again when the card mounts, which matters because a link can change outside the console.
  const query = useQuery({
    ...CONSOLE_QUERY_RULES,
    staleTime: 0,
    queryKey: ['integration', provider],
    queryFn: getStatus,
  })
  // After a disconnect the same query is read again, so the card changes without holding a link
  // state of its own.
  const disconnect = useDisconnect(provider, query.refetch)
  const error = query.error ? describeFailure(t, query.error) : undefined
  // An error takes the place of older data, even if the query still holds some. If a read that
  // said connected is followed by a failed one, describe receives just the error. The cast is
  // needed because TypeScript cannot match the two branches with the generic status.
  const status = (error ? { error } : query.data) as Parameters<typeof describe>[0] | undefined
  // Undefined until the first answer or failure. Later reads keep the earlier data, so the card
  // does not fall back to "Checking" each time.
  const state = status ? describe(status) : CHECKING
  // Undoes whichever way the dialog was opened. For an address action, clearing the state alone
  // would leave the dialog open, as the address would still ask for it.
  const close = () => (action === provider ? consumeAction() : setAsked(false))
  // The dialog is mounted while it is open and no longer, so what was typed is gone at the next
  // opening. It is told of two kinds of waiting: loading for the first read, isChecking for any
  // read under way. Suspense has no fallback, so nothing shows while the dialog's code loads.
  return (
    <>
      <IntegrationCard
        tile={<IconTile {...face} />}
        name={face.name}
        description={t(face.description)}
        state={state}
        error={error}
        onPress={() => (state.button.does === 'recheck' ? void query.refetch() : setAsked(true))}
      >
        {state.button.does === 'connected' && (
          <Button variant="ghost" size="sm" disabled={disconnect.isBusy} onClick={disconnect.ask}>
            {t('Disconnect')}
          </Button>
        )}
      </IntegrationCard>
      <Suspense>
        {(isAsked || action === provider) && (
          <Dialog
            status={status}
            loading={query.isPending}
            isChecking={query.isFetching}
            onRefresh={query.refetch}
            onClose={close}
          />
        )}
      </Suspense>
    </>
  )
}

/**
 * Uses "open" and not "connected", as there is no link to end and so no Disconnect button.
 */
const MANAGED: CardState = { badges: [], button: { label: text('Manage'), does: 'open' } }

/** Something of our own that other systems use; it has no status. */
function ToolCard({ Dialog, ...face }: CardFace & { Dialog: ComponentType<{ onClose: () => void }> }) {
  const t = useTranslation()
  // Local state is the only way in: unlike a linked service, a tool does not react to an action in
  // the address.
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <IntegrationCard
        tile={<IconTile {...face} />}
        name={t(face.name)}
        description={t(face.description)}
        state={MANAGED}
        onPress={() => setOpen(true)}
      />
      <Suspense>{isOpen && <Dialog onClose={() => setOpen(false)} />}</Suspense>
    </>
  )
}

/**
 * An adapter, because the Stripe dialog has props of its own and is a named export, while lazyPage
 * is given a module with a default one.
 */
const StripeDialog = lazyPage<ConnectionDialogProps<StripeConnectStatus>>(async () => {
  const { StripeConnectDialog } = await import('../../monetize/payment-account/StripeConnectDialog')
  return {
    // isOpen is fixed because the card mounts the dialog just while it is open. isChecking is
    // passed as loading, so that pressing Refresh shows the checking text again; the card's own
    // loading is true for the first read alone.
    default: ({ status, isChecking = false, onRefresh, onClose }) => (
      <StripeConnectDialog
        isOpen
        status={status}
        loading={isChecking}
        onRefresh={() => void onRefresh()}
        onClose={onClose}
      />
    ),
  }
})

interface Category {
  /**
   * Also the React key of the section, so names must differ from one another.
   */
  name: string
  /** Also for people who only run rooms. The other categories see the whole workspace. */
  isForRoomHosts?: true
  description: string
  icon: LucideIcon
  /**
   * Finished elements, created once with the module. The lazy dialogs are created along with them
   * and so keep their identity; making them during a render would give React a new component type
   * each time and remount an open dialog.
   */
  cards: ReactNode
}

/** Everything that a workspace can link, in the order of the page. Each dialog loads when it is first opened. */
export const INTEGRATION_CATEGORIES: readonly Category[] = [
  {
    name: 'CRM',
    description: text('Customer relationship management'),
    icon: Users,
    cards: (
      <ServiceCard
        provider="gohighlevel"
        name="GoHighLevel"
        description={text('Send new leads to your location as contacts.')}
        icon={Contact}
        color="#0369a1"
        getStatus={goHighLevelApi.getStatus}
        describe={describeGoHighLevelCard}
        Dialog={lazyPage(() => import('../crm/GoHighLevelDialog'))}
      />
    ),
  },
  {
    name: text('Calendar'),
    description: text('Calendar and scheduling'),
    icon: CalendarDays,
    cards: (
      <ServiceCard
        provider="google_calendar"
        name="Google Calendar"
        description={text('Keep scheduled sessions in your calendar.')}
        icon={CalendarDays}
        color="#1a73e8"
        getStatus={calendarApi.getStatus}
        describe={describeCalendarCard}
        Dialog={lazyPage(() => import('../calendar/GoogleCalendarDialog'))}
      />
    ),
  },
  {
    name: text('Automation'),
    description: text('Workflow automation and no-code connectors'),
    icon: Workflow,
    cards: (
      <>
        <ServiceCard
          provider="zapier"
          name="Zapier"
          description={text('Start Zaps from what happens in your rooms.')}
          icon={Zap}
          color="#e04a00"
          getStatus={zapierApi.getStatus}
          describe={describeZapierCard}
          Dialog={lazyPage(() => import('../zapier/ZapierDialog'))}
        />
        <ServiceCard
          provider="quenta"
          name="Quenta"
          description={text('Turn recordings and leads into notes and tasks.')}
          icon={BrainCircuit}
          color="#0f766e"
          getStatus={quentaApi.getStatus}
          describe={describeQuentaCard}
          Dialog={lazyPage(() => import('../quenta/QuentaDialog'))}
        />
        <ToolCard
          name={text('Webhooks')}
          description={text('Send events out, and take registrations in.')}
          icon={Webhook}
          color="#475569"
          Dialog={lazyPage(() => import('../webhooks/WebhookConfigurationDialog'))}
        />
        <ToolCard
          name={text('API keys')}
          description={text('Let your own programs reach this workspace.')}
          icon={KeyRound}
          color="#475569"
          Dialog={lazyPage(() => import('../api-keys/ApiKeysDialog'))}
        />
      </>
    ),
  },
  {
    name: text('Live Streaming'),
    isForRoomHosts: true,
    description: text('Send your show to YouTube, socials, and any RTMP destination'),
    icon: Radio,
    cards: <StreamDestinationCards />,
  },
  {
    name: text('Payments'),
    description: text('Payment processing and checkout'),
    icon: CreditCard,
    cards: (
      <ServiceCard<StripeConnectStatus>
        provider="stripe_connect"
        name="Stripe Connect"
        description={text('Take card payments on stage, into your own account.')}
        icon={CreditCard}
        color="#635bff"
        getStatus={stripeConnectApi.getStatus}
        describe={describeStripeCard}
        Dialog={StripeDialog}
      />
    ),
  },
]
