/*
 * Lays a live contract over the stage by drawing a panel into the dock that the stage offers. The
 * exported frame takes one set of props and spreads it to the heading, view controls and signers
 * button, which each pick what they need; the pages arrive as children. It also shares state with
 * the rest of the app: it reads its place from framePlace and counts itself in shownFrames while
 * mounted.
 */
import { FileSignature, MoveVertical, Square, Users } from 'lucide-react'
import { type ReactNode, type Ref, useEffect, useLayoutEffect } from 'react'
import { createPortal } from 'react-dom'
import { useStageDockTarget } from '@/components/stage-docks/stageDocks'
import { Button } from '@/components/ui/Button'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { readOut } from '@/lib/platform/readOut'
import { MoreBelow } from '../../core/viewer/MoreBelow'
import './frame.css'
import { framePlace, shownFrames } from './framePlace'
import { ViewControls, type ViewControlsProps } from './ViewControls'

/**
 * The size container makes the 640px variants measure this frame instead of the window. Its
 * contents then cannot give it a height, so that must come from outside: from inset-0 here, or
 * from the inline style when a place is set.
 */
const FRAME_CLASSES = [
  'contract-frame @container [container-type:size] pointer-events-auto absolute inset-0 flex flex-col overflow-hidden rounded-2xl',
  'bg-card text-sm text-card-foreground motion-safe:animate-rise',
].join(' ')

export interface ContractStageFrameProps extends ViewControlsProps {
  /**
   * Shown as the heading and read out when the frame comes on stage.
   */
  title: string
  /** Who leads the view. */
  live: string
  /**
   * Without it the revision is not shown either, as both stand in one line.
   */
  meetingName?: string
  revision?: number
  /**
   * How many of `total` signers have signed the shown copy. Without both numbers, `signers` has no
   * button.
   */
  signed?: number | null
  total?: number | null
  /**
   * The content of the popover behind the signers button, not the button itself.
   */
  signers?: ReactNode
  /**
   * Its presence adds the stop button and takes away the data-follows mark.
   */
  onStop?: () => void
  /**
   * Disables the stop button and changes its label while the request runs.
   */
  stopping?: boolean
  scrollLabel?: string
  /** How far the document is scrolled, from 0 to 1. */
  position?: number
  /**
   * Scrolls by itself above the pages, at no more than 55% of the height in the usual layout, so
   * long terms cannot push the document out.
   */
  banner?: ReactNode
  /** Takes the place of `status`. */
  notice?: string
  status?: string
  actions?: ReactNode
  ref?: Ref<HTMLElement>
  children: ReactNode
}

function Heading({ title, live, meetingName, revision }: ContractStageFrameProps) {
  const t = useTranslation()
  return (
    <div className="flex min-w-0 flex-1 basis-56 items-center gap-3 low:basis-28">
      <span className="grid size-10 shrink-0 place-items-center rounded-xl bg-primary text-primary-foreground @max-[640px]:hidden low:hidden">
        <FileSignature aria-hidden className="size-5" />
      </span>
      <div className="min-w-0">
        <h2 title={title} className="truncate text-base font-semibold tracking-tight">
          {title}
        </h2>
        {meetingName && (
          <p className="truncate text-xs text-muted-foreground @max-[640px]:hidden low:hidden">
            {t('Meeting: {name}', { name: meetingName })}
            {revision && ` · ${t('Revision {revision}', { revision })}`}
          </p>
        )}
        <p className="truncate text-xs text-muted-foreground">
          <strong className="font-semibold text-success">{t('Live')}</strong> · {live}
        </p>
      </div>
    </div>
  )
}

function SignersButton({ signed, total, signers }: ContractStageFrameProps) {
  const t = useTranslation()
  // Tests the type, not the truth of the value, so that nobody having signed yet still shows as "0
  // of 3".
  if (typeof signed !== 'number' || typeof total !== 'number') return null
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button variant="outline" size="sm">
          <Users aria-hidden />
          <span>
            <span className="@max-[640px]:sr-only">{t('This copy ·')} </span>
            <strong className="tabular-nums">{t('{count} of {total}', { count: signed, total })}</strong>{' '}
            {t('signed')}
          </span>
        </Button>
      </PopoverTrigger>
      <PopoverContent aria-label={t('Signers')} align="end" className="grid w-84 grid-cols-1 gap-4 text-sm">
        {signers}
      </PopoverContent>
    </Popover>
  )
}

/**
 * Turns the fraction into a top offset: 0.254 becomes 25%. The thumb is centred on that point, so
 * at 0 and 1 half of it, 24px at the default scale, reaches past the rail; the 36px vertical
 * margins leave room for that. It is hidden from assistive technology, being a mere picture of the
 * scroll position.
 */
function ScrollRail({ position }: { position: number }) {
  return (
    <div aria-hidden className="relative mx-1.5 my-9 w-1.5 shrink-0 rounded-full bg-border">
      <span
        className="absolute inset-x-0 h-12 -translate-y-1/2 rounded-full bg-muted-foreground duration-120 motion-safe:transition-[top]"
        style={{ top: `${Math.round(position * 100)}%` }}
      />
    </div>
  )
}

/** The panel in which a live contract lies over the stage. It draws nothing while no stage offers its dock. */
export function ContractStageFrame({ ref, ...props }: ContractStageFrameProps) {
  // The ref is taken out of the props, so that it reaches the section and is not spread into the
  // inner parts.
  const { onStop, stopping, banner, scrollLabel, notice, status, actions } = props
  const t = useTranslation()
  const dock = useStageDockTarget('contract')
  const place = useLive(framePlace)
  // A count and not a flag, because one frame may mount before another has gone: the number then
  // falls from 2 to 1 and still says that a frame is there. The cleanup must mirror the increment.
  useLayoutEffect(() => {
    shownFrames.update((count) => count + 1)
    return () => shownFrames.update((count) => count - 1)
  }, [])
  const { title } = props
  // Speaks once the dock exists, and again if the title changes, for instance when another copy is
  // chosen.
  useEffect(() => {
    if (dock) readOut(t('On stage: {name}', { name: title }))
  }, [dock, title, t])
  // This return has to stay below the hooks, which must run in the same order on each render.
  if (!dock) return null
  // A place of x 40 and y 16 gives an inset of "16px auto auto 40px", which overrides the class
  // that otherwise fills the dock. The data-follows attribute is present only when the viewer can
  // neither stop the share nor turn pages; undefined leaves it out. In the footer a notice wins
  // over the status, and the output element can take focus from a script but is not a tab stop.
  return createPortal(
    <section
      ref={ref}
      aria-label={t('Live contract')}
      data-live-contract=""
      data-follows={onStop || props.onPage ? undefined : ''}
      className={FRAME_CLASSES}
      style={
        place
          ? { inset: `${place.y}px auto auto ${place.x}px`, width: place.width, height: place.height }
          : undefined
      }
    >
      <header className="flex flex-wrap items-center gap-x-4 gap-y-2 border-b px-4 py-2.5 @max-[640px]:px-3 low:py-1">
        <Heading {...props} />
        <div className="flex flex-wrap items-center gap-2 empty:hidden @max-[640px]:w-full @max-[640px]:*:grow">
          <ViewControls {...props} />
          <SignersButton {...props} />
          {onStop && (
            <Button
              variant="outline"
              size="sm"
              className="text-destructive"
              disabled={stopping}
              onClick={onStop}
            >
              <Square aria-hidden className="size-3 fill-current" />
              {stopping ? t('Stopping…') : t('Stop sharing')}
            </Button>
          )}
        </div>
      </header>
      <div className="flex min-h-0 flex-1 flex-col low:has-[details[open],form]:flex-row">
        {banner && (
          // Where there is no height for both, long terms stand beside the pages.
          <div className="max-h-[55%] shrink-0 overflow-y-auto low:has-[details[open],form]:max-h-none low:has-[details[open],form]:w-2/5">
            {banner}
            <MoreBelow />
          </div>
        )}
        {scrollLabel && (
          <p className="flex items-center justify-center gap-1.5 bg-secondary px-4 py-1.5 text-xs text-muted-foreground low:hidden">
            <MoveVertical aria-hidden className="size-3.5 shrink-0" />
            <span className="truncate">{scrollLabel}</span>
          </p>
        )}
        <div className="flex min-h-0 min-w-0 flex-1 bg-secondary">
          <div className="min-w-0 flex-1">{props.children}</div>
          {Boolean(props.pages) && <ScrollRail position={props.position ?? 0} />}
        </div>
      </div>
      {(notice || status || actions) && (
        <footer className="flex flex-wrap items-center gap-x-4 gap-y-2 border-t px-4 py-2.5 @max-[640px]:px-3 low:py-1">
          <output
            data-focus={notice && 'notice'}
            tabIndex={-1}
            className={cn(
              'min-w-0 flex-1 basis-56 outline-none @max-[640px]:text-xs',
              !notice && 'text-muted-foreground',
            )}
          >
            {notice || status}
          </output>
          <div className="flex flex-wrap items-center gap-2 empty:hidden @max-[640px]:w-full @max-[640px]:*:grow">
            {actions}
          </div>
        </footer>
      )}
    </section>,
    dock,
  )
}
