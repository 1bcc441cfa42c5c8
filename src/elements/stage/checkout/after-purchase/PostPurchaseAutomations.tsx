/*
 * Shows a buyer what follows a payment, driven by the live state of one PostPurchaseRun. The run
 * writes action results and panel flags into that state while it works, and the components here
 * read them and pick one dialog at a time: a video first, then the progress list, then the thanks,
 * then the upsell offer. Closing a dialog patches its flag, or clears the video, in the same
 * state, and the next render uncovers what lies below. The onboarding card stands outside this
 * order and can appear beside a dialog.
 */
import { Check, CircleCheck, Gift, X, Zap } from 'lucide-react'
import type { ReactNode } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from '@/components/ui/Dialog'
import { ErrorText } from '@/components/ui/ErrorText'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { logger } from '@/lib/logging/logger'
import { cn } from '@/lib/look/classNames'
import { openLinkInNewWindow } from '@/lib/platform/openLinks'
import type { OnboardingMessage, UpsellOffer } from '../../../records/selling/checkout'
import { AUTOMATION_ACTION_TYPES } from '../../../selling/automationKinds'
import { sanitizeRedirectUrl } from '../../../selling/sanitizeRedirectUrl'
import { DownloadLinks, downloadsOfOrder } from '../DownloadLinks'
import type { PostPurchaseRun } from './PostPurchaseRun'
import type { ActionResult, PostPurchasePanels } from './runPostPurchaseAction'

interface PanelProps {
  mark?: ReactNode
  title: string
  description: string
  /** Missing for a panel that cannot be closed. */
  onClose?: () => void
  children: ReactNode
}

/**
 * The dialog is rendered as open at all times, so it leaves the screen only when the parent stops
 * rendering it. An onClose must therefore change the state from which the parent chose this panel.
 */
function Panel({ mark, title, description, onClose, children }: PanelProps) {
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent closeButton={Boolean(onClose)} className="sm:max-w-md">
        <div className="flex flex-col items-center gap-2 pt-2 text-center">
          {mark && (
            <span className="mb-2 grid size-16 place-items-center rounded-2xl bg-brand-gradient text-white *:size-8">
              {mark}
            </span>
          )}
          <DialogTitle className="text-2xl">{title}</DialogTitle>
          <DialogDescription>{description}</DialogDescription>
        </div>
        {children}
      </DialogContent>
    </Dialog>
  )
}

/**
 * The number of results doubles as the index of the running action, since the run adds one result
 * per finished action. With three actions and one result, row 0 has its mark, row 1 is highlighted
 * and row 2 is muted.
 */
function Processing({ run }: { run: PostPurchaseRun }) {
  const t = useTranslation()
  const { results } = useLive(run.state)
  return (
    <Panel title={t('Processing Your Order')} description={t('Setting up your purchase...')}>
      <ul className="flex flex-col gap-2 text-sm">
        {run.actions.map(({ type }, index) => {
          // A type without an entry still gets a row, with the Zap icon and the raw type as its
          // label.
          const { icon: Icon = Zap, label = type } = AUTOMATION_ACTION_TYPES.get(type) ?? {}
          // Undefined until the action has finished, which leaves the row without a mark. The
          // index fits because results are appended in the order of the actions.
          const result = results[index]
          return (
            <li
              key={index}
              style={{ animationDelay: `${index * 100}ms`, animationFillMode: 'backwards' }}
              className={cn(
                'flex items-center gap-3 rounded-xl border p-3 motion-safe:animate-rise',
                index > results.length && 'text-muted-foreground',
              )}
            >
              <Icon
                aria-hidden
                className={cn(
                  'size-5 shrink-0',
                  index === results.length && 'text-highlight motion-safe:animate-breathe',
                )}
              />
              <span className="flex-1">
                {t(label)}
                {result?.ok === false && (
                  <ErrorText className="text-xs">{t(result.message, result.vars)}</ErrorText>
                )}
              </span>
              {result &&
                (result.ok ? (
                  <Check aria-label={t('Done')} className="size-5 text-success" />
                ) : (
                  <X aria-hidden className="size-5 shrink-0 text-destructive" />
                ))}
            </li>
          )
        })}
      </ul>
    </Panel>
  )
}

/**
 * Both closing and accepting end in the same patch that hides the offer. The host's function does
 * the actual ordering; if it fails, the error is shown under the buttons.
 */
function Upsell({ run, offer }: { run: PostPurchaseRun; offer: UpsellOffer }) {
  const t = useTranslation()
  const { onUpsellAccepted } = run.host
  const close = () => run.state.patch({ showsUpsell: false })
  // Without a host function the optional call yields undefined and nothing is ordered, yet no
  // error arises either. The disabled button below keeps the buyer from getting here in that case.
  const accept = useAction(
    async () =>
      onUpsellAccepted?.({ order: run.order, offer }).catch((cause: unknown) => {
        // The log gets the original error, while the buyer reads the sentence thrown next, which
        // tells them what they can do.
        logger.error('Failed to accept upsell offer:', cause)
        throw new Error(text('Upsell checkout is unavailable. Please ask the host for the purchase link.'), {
          cause,
        })
      }),
    { showsErrorInPlace: true, onDone: close },
  )
  // The old price is struck through and shown only above zero: price 19 with originalPrice 49
  // gives "$19" followed by a struck "$49", and originalPrice 0 gives "$19" alone.
  return (
    <Panel
      mark={<Gift aria-hidden />}
      title={t('Special Offer!')}
      description={t('Complete your order with this exclusive deal')}
      onClose={close}
    >
      <div className="rounded-xl border bg-muted/40 p-4 wrap-anywhere">
        <p className="font-semibold">{offer.name}</p>
        <p className="text-sm text-muted-foreground">{offer.description}</p>
        <p className="mt-2 text-2xl font-semibold tabular-nums">
          {`$${offer.price} `}
          {offer.originalPrice > 0 && (
            <s className="text-base font-normal text-muted-foreground">{`$${offer.originalPrice}`}</s>
          )}
        </p>
      </div>
      <DialogFooter>
        <Button variant="outline" onClick={close}>
          {t('No Thanks')}
        </Button>
        <Button
          disabled={!onUpsellAccepted || accept.isBusy}
          title={onUpsellAccepted ? undefined : t('Upsell checkout is not configured.')}
          onClick={() => void accept.run()}
        >
          {accept.isBusy ? t('Adding...') : t('Add to Order')}
        </Button>
      </DialogFooter>
      {!onUpsellAccepted && (
        <ErrorText severity="warning">{t('Upsell checkout is not configured for this offer.')}</ErrorText>
      )}
      {accept.error && <ErrorText role="alert">{accept.error}</ErrorText>}
    </Panel>
  )
}

/**
 * A link of kind "file" plays in the browser's own video element; any other kind is embedded as a
 * frame. The dialog's built-in close button is off because the heading row brings its own.
 */
function Video({
  video: { kind, src, title },
  onClose,
}: {
  video: NonNullable<PostPurchasePanels['video']>
  onClose: () => void
}) {
  const t = useTranslation()
  // An empty title counts as missing here, which "??" would not do. The heading also names the
  // frame for screen readers.
  const heading = title || t('Welcome Video')
  // Shared by both players, so that the dialog has the same shape whichever one it holds.
  const box = 'aspect-video w-full rounded-xl bg-black'
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent closeButton={false} aria-describedby={undefined} className="sm:max-w-3xl">
        <div className="flex items-center justify-between gap-3">
          <DialogTitle>{heading}</DialogTitle>
          <Button variant="ghost" size="icon" aria-label={t('Close video')} onClick={onClose}>
            <X aria-hidden />
          </Button>
        </div>
        {kind === 'file' ? (
          // oxlint-disable-next-line jsx-a11y/media-has-caption -- The host gives a link and nothing else.
          <video src={src} controls autoPlay playsInline className={box} />
        ) : (
          <iframe
            src={src}
            title={heading}
            allow="autoplay; fullscreen; picture-in-picture"
            className={box}
          />
        )}
      </DialogContent>
    </Dialog>
  )
}

/**
 * An aside rather than a dialog, so the buyer can go on using the page beside it. The class
 * pointer-events-auto keeps it clickable even where an ancestor turns pointer events off.
 */
function Onboarding({
  card: { title, message, actionButton, actionUrl },
  onClose,
}: {
  card: OnboardingMessage
  onClose: () => void
}) {
  const t = useTranslation()
  const act = () => {
    // An address that comes back empty opens no window, but the card still closes, so the button
    // never seems dead.
    const address = sanitizeRedirectUrl(actionUrl)
    // Resolving against the current page lets a relative address work too: "/welcome" becomes a
    // full address on the page's own origin, while an absolute one stays as it is.
    if (address) openLinkInNewWindow(new URL(address, window.location.href).href)
    onClose()
  }
  return (
    <aside className="pointer-events-auto fixed right-4 bottom-28 z-50 flex w-80 max-w-[calc(100vw-2rem)] flex-col gap-2 rounded-2xl border bg-popover p-4 text-popover-foreground shadow-float wrap-anywhere motion-safe:animate-rise">
      <h2 className="pr-8 font-semibold">{title || t('Welcome to Premium!')}</h2>
      <p className="text-sm text-muted-foreground">{message || t("Here's your next step...")}</p>
      {actionButton && (
        <Button wrap className="mt-1" onClick={act}>
          {actionButton}
        </Button>
      )}
      <Button
        variant="ghost"
        size="icon"
        className="absolute top-2 right-2"
        aria-label={t('Close')}
        onClick={onClose}
      >
        <X aria-hidden />
      </Button>
    </aside>
  )
}

/** Mentions the receipt only if one was mailed, and downloads only if there are any. */
function describeOrder({ order, actions }: PostPurchaseRun, results: readonly ActionResult[]): string {
  // Results and actions are matched by position. With the actions thank_you_message and
  // send_email, a failed second result and no getsReceipt, the buyer is not told to look for a
  // mail.
  const isMailed =
    order.getsReceipt || results.some(({ ok }, index) => ok && actions[index]?.type === 'send_email')
  // Without an address no letter can have reached the buyer, so the plain sentence is used even if
  // getsReceipt is set.
  if (!isMailed || !order.customer_email) return text('Your order has been confirmed.')
  return downloadsOfOrder(order).length > 0
    ? text('Your order has been confirmed. Check your email for the receipt and download links.')
    : text('Your order has been confirmed. Check your email for the receipt.')
}

/** The topmost of a run's panels; closing it shows the next. */
function FrontPanel({ run }: { run: PostPurchaseRun }) {
  const t = useTranslation()
  const { results, video, showsThanks, showsUpsell, downloads } = useLive(run.state)
  const { upsellOffer } = run.config
  // The video comes before the progress list, so it can cover it while later actions are still
  // running behind it.
  if (video) return <Video video={video} onClose={() => run.state.patch({ video: null })} />
  // Holds back the thanks and the offer until each action has a result. If thank_you_message is
  // the first of three, its flag is set at once but its panel waits for the third result. A run
  // without actions passes straight through, as 0 is not below 0.
  if (results.length < run.actions.length) return <Processing run={run} />
  // The offer waits until the thanks are closed or were never asked for. With neither to show,
  // this renders nothing.
  if (!showsThanks) return showsUpsell && upsellOffer && <Upsell run={run} offer={upsellOffer} />
  const close = () => run.state.patch({ showsThanks: false })
  return (
    <Panel
      mark={<CircleCheck aria-hidden />}
      title={t('Thank You!')}
      description={t(describeOrder(run, results))}
      onClose={close}
    >
      <DownloadLinks links={downloads} />
      <Button size="lg" onClick={close}>
        {t('Continue Watching')}
      </Button>
    </Panel>
  )
}

/** What a buyer sees while a checkout's actions run, and what they leave open. */
export default function PostPurchaseAutomations({ run }: { run: PostPurchaseRun }) {
  // The run sets this flag after its last action and only if the config has a message, so the
  // check on the card below mainly satisfies the type.
  const { showsOnboarding } = useLive(run.state)
  const card = run.config.onboardingMessage
  return (
    <>
      <FrontPanel run={run} />
      {showsOnboarding && card && (
        <Onboarding card={card} onClose={() => run.state.patch({ showsOnboarding: false })} />
      )}
    </>
  )
}
