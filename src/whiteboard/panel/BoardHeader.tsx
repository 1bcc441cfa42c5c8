/*
 * Draws the strip above the board from props alone and keeps no state of its own. `compact` picks
 * the title and the size of the buttons, and `isHost` picks between export with close and a plain
 * leave button. The whole props object is handed down to the parts, and presses go back to the
 * owner through `onExport`, `onClose` and `fullScreen.toggle`.
 */
import {
  Download,
  Eye,
  Info,
  LogOut,
  Maximize2,
  Minimize2,
  Pencil,
  Presentation,
  WifiOff,
  X,
} from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { text, useTranslation } from '@/lib/language/translate'

interface BoardHeaderProps {
  compact: boolean
  isHost: boolean
  /** Missing until the board is open. */
  access?: 'editing' | 'viewing' | 'unlinked'
  /**
   * The id as the room's state knows it. A host's board can be open while this is still null,
   * because the room has yet to hear of it; the details then leave out the line with the id.
   */
  boardId: string | null
  isExporting: boolean
  /** Absent while there is nothing to export. */
  onExport?: () => void
  /** On a phone that is held sideways. */
  fullScreen?: { isOn: boolean; toggle: () => void }
  /** The meeting is recorded, and the board covers the sign that says so. */
  hidesRecording: boolean
  /**
   * Serves the host's close button and the guest's leave button alike; what closing means is up to
   * the owner.
   */
  onClose: () => void
}

/**
 * The keys must cover the values of `access`, which index this table directly. Labels are marked
 * with `text` here and translated by `AccessBadge`, since a hook cannot run at module level.
 */
const BADGES = {
  editing: { variant: 'success', Icon: Pencil, label: text('Editing enabled') },
  viewing: { variant: 'outline', Icon: Eye, label: text('View-only') },
  unlinked: { variant: 'warning', Icon: WifiOff, label: text('Reconnecting…') },
} as const

function AccessBadge({ access }: BoardHeaderProps) {
  const t = useTranslation()
  if (!access) return null
  const { variant, Icon, label } = BADGES[access]
  return (
    <Badge variant={variant}>
      <Icon aria-hidden />
      {t(label)}
    </Badge>
  )
}

/**
 * The popover takes in what a small header has no room for: the subtitle that `Title` shows in
 * place, and the hint that `GuestActions` leaves out when compact.
 */
function CompactTitle(props: BoardHeaderProps) {
  const t = useTranslation()
  return (
    <>
      <h2 className="truncate text-sm font-semibold">{t('Whiteboard')}</h2>
      <AccessBadge {...props} />
      <Popover>
        <PopoverTrigger asChild>
          <Button variant="ghost" size="icon" aria-label={t('Board details')}>
            <Info aria-hidden />
          </Button>
        </PopoverTrigger>
        <PopoverContent id="whiteboard-board-details" className="flex w-64 flex-col gap-1 p-3 text-xs">
          <p className="text-sm">{t('Everyone in this room joins the same board')}</p>
          {props.boardId && (
            <p className="text-muted-foreground">{t('Board: {id}', { id: props.boardId })}</p>
          )}
          {!props.isHost && (
            <p className="text-muted-foreground">{t('Only the host can export or end this board')}</p>
          )}
        </PopoverContent>
      </Popover>
    </>
  )
}

function Title(props: BoardHeaderProps) {
  const t = useTranslation()
  return (
    <>
      <span className="grid size-9 shrink-0 place-items-center rounded-lg bg-primary/20 text-primary @max-lg:hidden">
        <Presentation aria-hidden className="size-4.5" />
      </span>
      <div className="min-w-0 px-1">
        <h2 className="w-fit max-w-full truncate text-sm font-semibold">{t('Shared Whiteboard')}</h2>
        <p className="truncate text-xs text-muted-foreground @max-xl:hidden">
          {t('Everyone in this room joins the same board')}
        </p>
      </div>
      <AccessBadge {...props} />
    </>
  )
}

/**
 * Disabling the button is what prevents a second export during a running one, as `exportImage`
 * does not check for that itself. Without `onExport`, so before the board is open, it is disabled
 * too.
 */
function HostActions({ compact, isExporting, onExport, onClose }: BoardHeaderProps) {
  const t = useTranslation()
  return (
    <>
      <Button
        variant={compact ? 'ghost' : 'outline'}
        size={compact ? 'icon' : 'sm'}
        aria-label={t('Export whiteboard as PNG image')}
        disabled={!onExport || isExporting}
        onClick={onExport}
      >
        <Download aria-hidden />
        {!compact && (
          <span className="@max-xl:hidden">{isExporting ? t('Exporting…') : t('Export PNG')}</span>
        )}
      </Button>
      <Button variant="ghost" size="icon" aria-label={t('Close whiteboard')} onClick={onClose}>
        <X aria-hidden />
      </Button>
    </>
  )
}

function GuestActions({ compact, onClose }: BoardHeaderProps) {
  const t = useTranslation()
  return (
    <>
      {!compact && (
        <span className="mr-2 text-xs text-muted-foreground @max-4xl:hidden">
          {t('Only the host can export or end this board')}
        </span>
      )}
      <Button
        variant={compact ? 'ghost' : 'outline'}
        size={compact ? 'icon' : 'sm'}
        aria-label={t('Leave whiteboard')}
        onClick={onClose}
      >
        <LogOut aria-hidden />
        {!compact && t('Leave')}
      </Button>
    </>
  )
}

/** The board's title, whether this person may draw, and the buttons to leave. */
export function BoardHeader(props: BoardHeaderProps) {
  const t = useTranslation()
  const { compact, fullScreen } = props
  // Names what a press will do and not how things are now. Without `fullScreen` the label is still
  // computed, but the button that would carry it is not drawn.
  const fullScreenLabel = fullScreen?.isOn ? t('Show meeting controls') : t('Full-screen board')
  return (
    <header className={`flex items-center gap-2 ${compact ? 'pr-1.5 pl-3' : 'px-4 pt-3 pb-1'}`}>
      {compact ? <CompactTitle {...props} /> : <Title {...props} />}
      {props.hidesRecording && (
        <Badge variant="destructive" role="status">
          <span aria-hidden className="size-2 rounded-full bg-live motion-safe:animate-breathe" />
          {t('REC')}
        </Badge>
      )}
      <div className="ml-auto flex shrink-0 items-center gap-1">
        {fullScreen && (
          <Button
            variant="ghost"
            size="icon"
            aria-label={fullScreenLabel}
            title={fullScreenLabel}
            onClick={fullScreen.toggle}
          >
            {fullScreen.isOn ? <Minimize2 aria-hidden /> : <Maximize2 aria-hidden />}
          </Button>
        )}
        {props.isHost ? <HostActions {...props} /> : <GuestActions {...props} />}
      </div>
    </header>
  )
}
