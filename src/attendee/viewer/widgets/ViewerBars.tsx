/*
 * Draws the two bars around an attendee's stage: a header with the owner's brand, the title, the
 * badges and the way out, and a toolbar with page actions, reactions and panel toggles. Both read
 * the shared viewer session and follow its live records through useLive, so a change in the
 * session or the seat redraws them without new props. Which panel is open and whether audio only
 * is on belong to the parent: the toolbar gets the present value with a setter and only reports
 * what was pressed.
 */
import {
  Headphones,
  Link2,
  LogOut,
  type LucideIcon,
  Maximize,
  MessageCircleQuestion,
  MessageSquare,
} from 'lucide-react'
import type { ComponentProps } from 'react'
import { AppLogo } from '@/components/branding/AppLogo'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import type { OwnerBrand } from '@/lib/branding/ownerBrand'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { PanelChoice, PanelName } from '../SidePanel'
import type { AudioOnlyChoice } from '../stage/ViewerStage'
import { useViewerSession } from '../useViewerSession'
import { copyViewerInviteLink, toggleViewerFullscreen } from './pageActions'
import { ReactionButtons } from './reactions'

/**
 * The label serves as tooltip and as accessible name, because the icon itself is hidden from
 * screen readers. The other props are spread last, so a className from a caller would replace the
 * one set here, not add to it. An aria-pressed passes through the same way and switches on the
 * pressed colours.
 */
function BarButton({
  Icon,
  label,
  ...props
}: { Icon: LucideIcon; label: string } & ComponentProps<'button'>) {
  return (
    <Button
      variant="ghost"
      size="icon"
      aria-label={label}
      title={label}
      className="size-11 rounded-full text-muted-foreground aria-pressed:bg-primary/18 aria-pressed:text-foreground"
      {...props}
    >
      <Icon aria-hidden className="size-5" />
    </Button>
  )
}

/** Whose session it is, that it is live, and the way out. */
export function ViewerHeader({ owner, title }: { owner: OwnerBrand; title: string }) {
  const t = useTranslation()
  const viewer = useViewerSession()
  // The mirrored session may be missing, hence the optional reads below. Its name heads the bar
  // only for an attendee without a webinarId, and an empty name falls back to the title prop.
  const session = useLive(viewer.room.mirror.session)
  return (
    <header className="flex items-center gap-3 px-3 py-2 pt-[max(0.5rem,env(safe-area-inset-top))] md:px-4 md:py-3 squat:hidden">
      {!owner.isCustom && <AppLogo size={32} ariaHidden />}
      {owner.hasCustomLogo && (
        <img
          src={owner.logoUrl}
          alt=""
          className="h-8 max-w-16 shrink-0 rounded-lg object-contain md:max-w-40"
        />
      )}
      <div className="min-w-0">
        <h1 className="truncate text-sm font-semibold tracking-tight md:text-base">
          {viewer.attendee.webinarId ? title : session?.name || title}
        </h1>
        {owner.hasCustomName && <p className="truncate text-xs text-muted-foreground">{owner.name}</p>}
      </div>
      <Badge className="shrink-0 bg-live text-white">
        <span aria-hidden className="size-1.5 rounded-full bg-white motion-safe:animate-breathe" />
        {t('Live')}
      </Badge>
      {session?.isRecording && !session.recordingStatus && (
        <Badge variant="outline" className="shrink-0" title={t('This session is being recorded')}>
          {t('REC')}
        </Badge>
      )}
      <Button variant="outline" className="ml-auto" onClick={() => void viewer.leave()}>
        <LogOut aria-hidden />
        {t('Leave')}
      </Button>
    </header>
  )
}

/** What an attendee can do, under the stage. */
export function ViewerToolbar({ audioOnly, panel, onPanel }: PanelChoice & { audioOnly: AudioOnlyChoice }) {
  const t = useTranslation()
  const { attendee, state, room } = useViewerSession()
  // Only an explicit false hides the Q&A button. A missing session or a missing field gives
  // undefined, which is not false, so the button shows.
  const hasQuestions = useLive(room.mirror.session, (session) => session?.takesQuestions !== false)
  // A playbackUrl on the seat marks an attendee who watches a stream. It swaps the fullscreen
  // button for the audio-only toggle.
  const isStream = useLive(state, ({ seat }) => !!seat?.playbackUrl)
  // Makes a button the toggle of one panel. While 'chat' is open, pressing Chat reports null and
  // closes it, whereas pressing Q&A reports 'qa', so one panel takes the place of the other.
  const toggles = (name: PanelName) => ({
    'aria-pressed': panel === name,
    onClick: () => onPanel(panel === name ? null : name),
  })
  return (
    <div className="grid grid-cols-[1fr_auto_1fr] items-center p-2 md:px-0 md:py-3 squat:hidden">
      <div className="flex">
        <BarButton
          Icon={Link2}
          label={t('Copy invite link')}
          onClick={() => void copyViewerInviteLink(attendee)}
        />
        {/* The stream's player has a button of its own for it. */}
        {document.fullscreenEnabled && !isStream && (
          <BarButton Icon={Maximize} label={t('Fullscreen')} onClick={() => void toggleViewerFullscreen()} />
        )}
        {isStream && (
          <BarButton
            Icon={Headphones}
            label={t('Audio only')}
            aria-pressed={audioOnly.isOn}
            onClick={() => audioOnly.set(!audioOnly.isOn)}
          />
        )}
      </div>
      <ReactionButtons />
      <div className="flex justify-end gap-1">
        <BarButton Icon={MessageSquare} label={t('Chat')} {...toggles('chat')} />
        {hasQuestions && <BarButton Icon={MessageCircleQuestion} label={t('Q&A')} {...toggles('qa')} />}
      </div>
    </div>
  )
}
