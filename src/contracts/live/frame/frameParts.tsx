/** What the views of a live contract put into their frame. */
import { BadgeCheck, Info } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge } from '@/components/ui/Badge'
import { Spinner } from '@/components/ui/Spinner'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatTimeOfDay } from '@/lib/time/formats'

/** The frame's `live` and `scrollLabel` for somebody who follows. */
export const describeLeader = (t: Translate, name: string | undefined) => ({
  live: name ? t('{name} is leading the view', { name }) : t('The host is leading the view'),
  scrollLabel: name ? t('{name} is scrolling for you', { name }) : t('The host is scrolling for you'),
})

interface SignerRowProps {
  name: string
  role?: string
  signed: boolean
  /**
   * Without a time, a signed row says just "Signed".
   */
  signedAt?: string | null
  you?: boolean
  /** The signer has asked for a change. */
  requested?: boolean
}

/**
 * A requested change hides the signature badge, even if `signed` is true. Callers must therefore
 * set `requested` only while the signer has not signed, as `Row` does for the rows of a launch.
 */
export function ContractStageSignerRow({ name, role, signed, signedAt, you, requested }: SignerRowProps) {
  const t = useTranslation()
  // Used only when `signed` is true: a row with a time but without `signed` still reads "Not
  // signed yet".
  const signedText = signedAt ? t('Signed at {time}', { time: formatTimeOfDay(signedAt) }) : t('Signed')
  return (
    <li className="flex items-center justify-between gap-3 py-1.5">
      <div className="min-w-0">
        <p className="truncate">
          <strong className="font-medium">{name}</strong>
          {you && <span className="text-muted-foreground"> {t('(you)')}</span>}
        </p>
        {role && <p className="truncate text-xs text-muted-foreground">{role}</p>}
      </div>
      {requested ? (
        <Badge variant="warning">{t('Changes requested')}</Badge>
      ) : (
        <Badge variant={signed ? 'success' : 'outline'}>{signed ? signedText : t('Not signed yet')}</Badge>
      )}
    </li>
  )
}

/**
 * The children go straight into a `ul`, so they have to be `li` elements, such as
 * `ContractStageSignerRow`.
 */
export function SignerGroup({
  title,
  note,
  children,
}: {
  title: string
  note?: string
  children: ReactNode
}) {
  return (
    <section>
      <h3 className="text-xs font-semibold tracking-wide text-muted-foreground uppercase">{title}</h3>
      <ul className="mt-1">{children}</ul>
      {note && <p className="mt-1 text-xs text-muted-foreground">{note}</p>}
    </section>
  )
}

export const BANNER_CLASSES = 'border-b px-4 py-2 @max-[640px]:px-3 @max-[640px]:text-xs'

interface BannerProps {
  title?: string
  isDone?: boolean
  action?: ReactNode
  children: ReactNode
}

/**
 * Only the paragraph is a status region. The action stands outside it, so the label of a button is
 * not read out as part of the message.
 */
export function FrameBanner({ title, isDone, action, children }: BannerProps) {
  // `isDone` changes the icon and the colours only; the wording is up to the caller.
  const Icon = isDone ? BadgeCheck : Info
  return (
    <div
      className={cn(
        BANNER_CLASSES,
        'flex flex-wrap items-center gap-2',
        isDone ? 'bg-success/10' : 'bg-primary/10',
      )}
    >
      <div className="flex min-w-0 flex-1 basis-56 items-center gap-2.5">
        <Icon
          aria-hidden
          className={cn('size-4 shrink-0', isDone ? 'text-success' : 'text-muted-foreground')}
        />
        <p role="status" className="text-muted-foreground">
          {title && <strong className="mr-1 font-semibold text-foreground">{title}</strong>} {children}
        </p>
      </div>
      {action}
    </div>
  )
}

/** `isOpen`: for somebody who is to sign them, too. */
export function Amendments({ text, isOpen }: { text: string | undefined; isOpen?: boolean }) {
  // The hook has to run before the early return, because React needs the same hooks in the same
  // order at every render, also when the text comes or goes later.
  const t = useTranslation()
  // Covers empty text as well as undefined, so a document without amendments gets no empty section
  // to unfold.
  if (!text) return null
  return (
    <details className={BANNER_CLASSES} open={isOpen}>
      <summary className="focus-ring cursor-pointer rounded-sm font-medium">{t('Amendments')}</summary>
      <p className="mt-1 wrap-anywhere whitespace-pre-wrap text-muted-foreground">{text}</p>
    </details>
  )
}

/** Stands where the document will be. */
export function FrameMessage(props: { isWaiting?: boolean; action?: ReactNode; children: string }) {
  // `output` is a status region by default, so a screen reader can announce the change when one
  // message replaces another.
  return (
    <div className="flex h-full flex-col items-center justify-center gap-4 p-6 text-center">
      {props.isWaiting && <Spinner className="size-6 text-muted-foreground" />}
      <output className="max-w-sm text-balance text-muted-foreground">{props.children}</output>
      {props.action}
    </div>
  )
}
