import { CalendarClock } from 'lucide-react'
import { useId, type ReactNode } from 'react'
import type { OwnerBrand } from '@/lib/branding/ownerBrand'
import { useTranslation } from '@/lib/language/translate'
import { WaitingRoomHeader } from '../waiting-room/screen/WaitingRoomHeader'
import { BrandLine, StatusPage } from './StatusPage'

export interface StudioGateScreenProps {
  ownerBrand?: OwnerBrand | null
  roomName?: string
  /** When the session is due, in words. */
  startLabel?: string
  footer?: ReactNode
}

function Fact({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div className="flex flex-col gap-1">
      <dt className="text-xs text-muted-foreground">{name}</dt>
      <dd className="flex items-center gap-2 text-base font-medium wrap-anywhere">{children}</dd>
    </div>
  )
}

/** Where somebody waits for the host to start a scheduled session. */
export function StudioGateScreen({ ownerBrand = null, roomName, startLabel, footer }: StudioGateScreenProps) {
  const t = useTranslation()
  const id = useId()
  return (
    <StatusPage data-testid="studio-gate-screen" className="items-stretch justify-start gap-0 p-0 text-left">
      <WaitingRoomHeader ownerBrand={ownerBrand} />
      <div className="m-auto flex w-full max-w-lg flex-col items-center gap-6 px-4 pb-20">
        <section
          aria-labelledby={`${id}-title`}
          aria-describedby={`${id}-text`}
          className="w-full overflow-hidden rounded-2xl border bg-card shadow-float"
        >
          <div className="flex flex-col gap-2 p-6 sm:p-8">
            <BrandLine>{t('Welcome')}</BrandLine>
            <h1 id={`${id}-title`} className="text-2xl font-semibold">
              {t('Waiting for the host to start')}
            </h1>
            <p id={`${id}-text`} className="text-base text-muted-foreground">
              {t("The host hasn't opened this session yet.")}
            </p>
            {(roomName || startLabel) && (
              <dl className="mt-4 flex flex-col gap-4 border-t pt-6">
                {roomName && <Fact name={t('Session')}>{roomName}</Fact>}
                {startLabel && (
                  <Fact name={t('Scheduled start')}>
                    <CalendarClock aria-hidden className="size-4 shrink-0 text-primary" />
                    {startLabel}
                  </Fact>
                )}
              </dl>
            )}
          </div>
          <div role="status" className="flex items-center gap-4 border-t bg-muted px-6 py-4 sm:px-8">
            <span
              aria-hidden
              className="size-2 shrink-0 rounded-full bg-success motion-safe:animate-breathe"
            />
            <p>
              <span className="block font-medium">{t("You'll continue automatically")}</span>
              <span className="text-muted-foreground">{t('Keep this tab open. No need to refresh.')}</span>
            </p>
          </div>
        </section>
        {footer}
      </div>
    </StatusPage>
  )
}
