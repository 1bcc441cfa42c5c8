/*
 * Fills a `WaitingPage` with the words for somebody who is waiting for the host, plus the
 * session's name and planned start if they are known. It does no waiting itself: nothing here
 * checks whether the session has opened, so whoever renders it has to replace it. Brand, colors,
 * footer and `next` go through to the page unchanged.
 */
import { CalendarClock } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { text, useTranslation } from '@/lib/language/translate'
import { WaitingPage, type WaitingPageProps } from './WaitingPage'

export interface StudioGateScreenProps extends Pick<
  WaitingPageProps,
  'ownerBrand' | 'colors' | 'footer' | 'next'
> {
  /**
   * Shown as passed, without translation, like `startLabel`; `reason` is translated here.
   */
  roomName?: string
  /** The planned start, as text. */
  startLabel?: string
  /** English; why the session isn't open. */
  reason?: string
}

/**
 * Marked for translation here and translated at render. As a default value it steps in for an
 * undefined `reason`, not for an empty one.
 */
const NOT_OPENED = text("The host hasn't opened this session yet.")

const Fact = ({ name, children }: { name: string; children: ReactNode }) => (
  <div className="flex flex-col items-center gap-x-6 gap-y-0.5 sm:flex-row sm:items-start sm:justify-between">
    <dt className="shrink-0 text-muted-foreground">{name}</dt>
    <dd className="flex min-w-0 items-center gap-1.5 font-medium sm:text-right">{children}</dd>
  </div>
)

/** Where somebody waits who has come before the host, until the session opens. */
export function StudioGateScreen({
  roomName,
  startLabel,
  reason = NOT_OPENED,
  ...page
}: StudioGateScreenProps) {
  const t = useTranslation()
  // Gives the heading and the text ids that are unique on the page. `WaitingPage` spreads the ARIA
  // attributes onto its card, which is thereby named by the one and described by the other, so
  // both ids must stay on their elements.
  const id = useId()
  // `page` is spread after the default `next`, so a caller's own `next` wins. That holds for an
  // explicit null or undefined too, which removes the promise to continue automatically; leaving
  // the prop out keeps it. The list of facts appears if at least one fact is there, so no empty
  // box is drawn.
  return (
    <WaitingPage
      data-testid="studio-gate-screen"
      aria-labelledby={`${id}-title`}
      aria-describedby={`${id}-text`}
      next={
        <div className="flex flex-col gap-0.5">
          <p className="font-medium">{t("You'll continue automatically")}</p>
          <p className="text-muted-foreground">{t('Keep this tab open. No need to refresh.')}</p>
        </div>
      }
      {...page}
    >
      <div className="flex flex-col gap-2">
        <p className="text-sm font-medium text-muted-foreground">{t('Welcome{#greeting}')}</p>
        <h1 id={`${id}-title`} className="text-2xl font-semibold tracking-tight text-balance">
          {t('Waiting for the host to start')}
        </h1>
        <p id={`${id}-text`} className="text-base text-balance text-muted-foreground">
          {t(reason)}
        </p>
      </div>
      {(roomName || startLabel) && (
        <dl className="flex w-full flex-col gap-3 rounded-xl border bg-foreground/3 px-4 py-4 text-sm">
          {roomName && (
            <Fact name={t('Session')}>
              <span className="line-clamp-3 text-balance wrap-anywhere">{roomName}</span>
            </Fact>
          )}
          {startLabel && (
            <Fact name={t('Scheduled start')}>
              <CalendarClock aria-hidden className="size-4 shrink-0 text-muted-foreground" />
              <span className="tabular-nums">{startLabel}</span>
            </Fact>
          )}
        </dl>
      )}
    </WaitingPage>
  )
}
