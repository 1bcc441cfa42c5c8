import { type AnyRecord, firstText } from '@protocol/fields'
import { CalendarClock } from 'lucide-react'
import type { CSSProperties, ReactNode } from 'react'
import { OwnerHeader } from '@/entry/OwnerHeader'
import { useUiLocale } from '@/lib/language/LocaleScope'
import { useTranslation } from '@/lib/language/translate'
import { isPhoneThermalGovernorEnabled } from '@/lib/platform/device'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { toInstant } from '@/public/model/eventFields'
import { describeWait, type WaitFacts, type WaitingState } from './describeWait'
import type { EventBrand } from './usePublicWebinar'
import './waitingCard.css'

export interface WaitingCardProps extends Omit<WaitFacts, 'msToStart'> {
  state: WaitingState
  brand: EventBrand
  /** Its title and scheduled start are shown. */
  event: AnyRecord | null
  children?: ReactNode
}

/** "3:05 PM, January 5", by the browser's own formats: a library for it would be a twentieth of this page. */
function formatStart(start: string, locale: string): string {
  const instant = toInstant(start)
  if (instant === null) return start
  const format = (parts: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat(locale, parts).format(instant)
  return `${format({ timeStyle: 'short' })}, ${format({ month: 'long', day: 'numeric' })}`
}

function EventLine({ title, start }: { title: string; start: string }) {
  const locale = useUiLocale()
  return (
    <div className="flex w-full flex-col items-center gap-1.5 rounded-xl border bg-foreground/3 px-4 py-4">
      <h2 className="line-clamp-3 text-base font-semibold text-balance wrap-anywhere">{title}</h2>
      {start && (
        <p className="flex items-center gap-1.5 text-sm text-muted-foreground tabular-nums">
          <CalendarClock aria-hidden className="size-4" />
          {formatStart(start, locale)}
        </p>
      )}
    </div>
  )
}

/** The whole page for an attendee who will get in by themselves: why they wait, for what, and what happens next. */
export function WaitingCard({ state, brand, event, children, ...facts }: WaitingCardProps) {
  const t = useTranslation()
  const now = Number(useMinuteBoundaryClock())
  const [title, start] = [firstText(event ?? {}, 'title', 'name'), firstText(event ?? {}, 'scheduled_start')]
  const startsAt = toInstant(start)
  const words = describeWait(state, { ...facts, msToStart: startsAt === null ? null : startsAt - now })
  const colors = { '--wait-primary': brand.colors?.primary, '--wait-accent': brand.colors?.accent }

  return (
    <main className="waiting-page" style={colors as CSSProperties}>
      {!isPhoneThermalGovernorEnabled() && <div aria-hidden className="waiting-glows" />}
      <OwnerHeader ownerBrand={brand.owner} />
      <div className="m-auto w-full max-w-lg px-4 pb-20">
        <section className="overflow-hidden rounded-2xl border bg-card text-center shadow-float motion-safe:animate-rise">
          <div className="flex flex-col items-center gap-6 p-6 sm:p-10">
            <div aria-hidden className="waiting-dots">
              <i />
              <i />
              <i />
            </div>
            <div role="status" className="flex flex-col gap-2">
              <h1 className="text-2xl font-semibold tracking-tight text-balance">{t(words.title)}</h1>
              <p className="text-base text-balance text-muted-foreground">{t(words.reason)}</p>
              {words.note && <p className="text-sm text-muted-foreground">{t(words.note)}</p>}
            </div>
            {title && <EventLine title={title} start={start} />}
            {children}
          </div>
          {words.next && (
            <p className="flex items-center justify-center gap-3 border-t bg-muted px-6 py-4 text-left text-sm">
              <span
                aria-hidden
                className="size-2 shrink-0 rounded-full bg-success motion-safe:animate-breathe"
              />
              {t(words.next)}
            </p>
          )}
        </section>
      </div>
    </main>
  )
}
