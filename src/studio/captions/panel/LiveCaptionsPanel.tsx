/*
 * Draws the dialog in which a person switches captions, picks a language and sets up translation.
 * `LiveCaptionsPanel` works out the choices once with `useCaptionChoices` and hands them, with all
 * its props, to the rows, so the rows agree on the language and on whether translation is on. Rows
 * change nothing themselves: they call back through the props, the choices or the translation
 * state. The component returns null when closed, but its hooks go on running as long as it is
 * mounted.
 */
import { Captions, Languages, X } from 'lucide-react'
import { useRef } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLingering } from '@/lib/motion/useLingering'
import { STAGE_LEVELS } from '@/stage/chrome'
import '../captions.css'
import { CaptionLanguagePicker } from './CaptionLanguagePicker'
import { CaptionsPanelRow, CaptionsPanelToggle, CaptionTextSizeControl } from './panelRows'
import {
  MeetingTranslationRow,
  OwnVoiceRow,
  TranslatedVoicePausedNotice,
  useReadinessToasts,
  VoiceRow,
} from './translationRows'
import { useCaptionChoices, type CaptionChoiceInputs, type CaptionChoices } from './useCaptionChoices'
import { usePanelDismissal } from './usePanelDismissal'

/**
 * Milliseconds given to `useLingering`, so that a closing panel is still drawn while it slides
 * away.
 */
const SLIDE_MS = 200
const NOTE_CLASSES = 'text-xs text-muted-foreground'

export interface LiveCaptionsPanelProps extends CaptionChoiceInputs {
  isOpen: boolean
  onClose: () => void
  /** The distance from the stage's lower edge, in pixels. */
  bottomInset?: number
  /**
   * Gives the hint of the captions row only if there is no `captionStatusMessage`.
   */
  captionsStarting?: boolean
  /**
   * An untranslated text: the captions row passes it through `t`.
   */
  captionStatusMessage?: string | null
  captionTextSize?: string
  onCaptionTextSizeChange: (size: string) => void
  /**
   * Shown as it comes, so the caller must translate it first, unlike `captionStatusMessage`.
   */
  captionError?: string | null
  isHost?: boolean
  /** A webinar or live stream: people also watch it from a page without translation. */
  hasAudience?: boolean
  /** Voices are translated in the main room only. */
  isInBreakout?: boolean
}

/**
 * The props of the panel plus the choices made from them, so a row can take whatever it needs
 * without further wiring.
 */
type RowProps = LiveCaptionsPanelProps & { choices: CaptionChoices }

function CaptionsRow({ captionsEnabled, captionsStarting, captionStatusMessage, choices }: RowProps) {
  const t = useTranslation()
  // The first that applies wins: a status message, then starting, then on or off. A status message
  // therefore hides the 'Getting your captions ready...' hint even while captions are starting.
  const describe = () => {
    if (captionStatusMessage) return t(captionStatusMessage)
    if (captionsStarting) return t('Getting your captions ready...')
    return captionsEnabled
      ? t('Showing on the stage in {language}.', { language: choices.label })
      : t('Only you see your captions.')
  }
  return (
    <CaptionsPanelRow icon={Captions} title={t('Captions')} hint={describe()}>
      <CaptionsPanelToggle
        on={captionsEnabled}
        label={captionsEnabled ? t('Turn live captions off') : t('Turn live captions on')}
        onClick={choices.toggleCaptions}
      />
    </CaptionsPanelRow>
  )
}

/**
 * Picks the one language used for captions and translation. The button to leave translation
 * appears only if the meeting has it on and the server holds a language for this person; without
 * one there is nothing to turn off.
 */
function LanguageRow({ translation, choices }: RowProps) {
  const t = useTranslation()
  const hint = choices.isOn
    ? t('You speak, hear and read captions in this. Everyone else picks their own.')
    : t('You speak and read captions in this. Everyone else picks their own.')
  return (
    <div className="flex flex-col gap-1">
      <CaptionsPanelRow icon={Languages} title={t('My language')} hint={hint}>
        <CaptionLanguagePicker
          ariaLabel={t('My language')}
          align="end"
          className="max-w-52 min-w-36"
          languages={choices.languages}
          value={choices.pickerValue}
          onChange={choices.pickLanguage}
        />
      </CaptionsPanelRow>
      {choices.isOn && choices.ownLanguage && (
        <Button
          variant="ghost"
          size="sm"
          className="self-end text-highlight"
          disabled={translation?.busy}
          onClick={choices.turnTranslationOff}
        >
          {t('Turn translation off for me')}
        </Button>
      )}
    </div>
  )
}

function Rows({ onResume, ...props }: RowProps & { onResume: () => void }) {
  const t = useTranslation()
  const { translation, choices, isHost, hasAudience, captionError, captionTextSize = 'medium' } = props
  // Null unless translation is both available and switched on by the host, so one check covers
  // both. With translation available but off, a guest gets the note about the host, while the host
  // gets the meeting switch and no voice rows.
  const active = choices.isOn ? translation : null
  // The voice row gives way to the paused notice, which has its own button to resume. The
  // own-voice row stays during a pause, because it concerns how others hear this person.
  return (
    <div className="flex flex-col gap-4 overflow-y-auto overscroll-contain p-4">
      {choices.isVoicePaused && <TranslatedVoicePausedNotice onResume={onResume} />}
      {active && (
        <p className={NOTE_CLASSES}>
          {t('Once your captions or voice are on, everyone else hears you in their own language.')}
        </p>
      )}
      {translation && choices.isAvailable && isHost && <MeetingTranslationRow translation={translation} />}
      {hasAudience && choices.isAvailable && (isHost || active) && (
        <p className={NOTE_CLASSES}>{t('People who watch from the event’s own page get no translation.')}</p>
      )}
      {props.isInBreakout && active && (
        <p className={NOTE_CLASSES}>{t('Voices are not translated in breakout rooms. Captions are.')}</p>
      )}
      {translation?.error && <Alert severity="error">{t(translation.error)}</Alert>}
      <CaptionsRow {...props} />
      <LanguageRow {...props} />
      <CaptionTextSizeControl compact value={captionTextSize} onChange={props.onCaptionTextSizeChange} />
      {active && !choices.isVoicePaused && <VoiceRow translation={active} choices={choices} />}
      {active?.availability.languages && <OwnVoiceRow translation={active} choices={choices} />}
      {choices.isAvailable && !isHost && !active && (
        <p className={NOTE_CLASSES}>{t('The host has not turned translation on for this meeting.')}</p>
      )}
      {active?.status === 'degraded' && (
        <output className="text-xs text-warning">
          {t('Translation is catching up. You are hearing the original audio for now.')}
        </output>
      )}
      {captionError && <Alert severity="error">{captionError}</Alert>}
    </div>
  )
}

/** Where a person switches captions and translation and picks their language. It slides up over the stage. */
export function LiveCaptionsPanel(props: LiveCaptionsPanelProps) {
  const { isOpen, onClose, bottomInset = 12, translation } = props
  const t = useTranslation()
  const panel = useRef<HTMLDivElement>(null)
  // Called here and not in `Rows`, so what the hook remembers outlasts the closing of the panel.
  const choices = useCaptionChoices(props)
  // Null stands for a closed panel; `shown` then keeps the panel drawn for the length of the
  // slide.
  const lingering = useLingering(isOpen || null, SLIDE_MS)
  usePanelDismissal(panel, isOpen, onClose)
  // Runs before the early return, so a speaker is told about readiness with the panel closed as
  // well.
  useReadinessToasts(translation?.speakingReadiness)
  // Must stay below all hooks, since React needs the same hooks in the same order on each render.
  if (!isOpen && !lingering.shown) return null
  const resumeVoice = () => {
    // Focus moves first: the pressed button sits in the paused notice and disappears with it when
    // the voice resumes, which would drop the keyboard focus. The panel can take it because of its
    // `tabIndex` of -1.
    panel.current?.focus()
    translation?.resumeVoice?.()
  }
  // `inert` keeps focus and clicks out of a panel that is still sliding away. The height leaves
  // room for the top bar and for `bottomInset`: with the default of 12 it is the full height less
  // the clearance less 12px, and the rows scroll inside it.
  return (
    <div
      ref={panel}
      role="dialog"
      aria-label={t('Live Captions & Translation')}
      tabIndex={-1}
      inert={!isOpen}
      className="captions-panel absolute inset-x-2 mx-auto flex max-w-md flex-col rounded-2xl border bg-popover shadow-float outline-none"
      style={{
        bottom: bottomInset,
        maxHeight: `calc(100% - var(--studio-topbar-clearance, 0.5rem) - ${bottomInset}px)`,
        zIndex: STAGE_LEVELS.reactions + 1,
      }}
    >
      <header className="flex items-center justify-between gap-2 border-b py-2 pr-2 pl-4">
        <h2 className="font-semibold tracking-tight">{t('Live Captions & Translation')}</h2>
        <Button variant="ghost" size="icon" aria-label={t('Close live captions panel')} onClick={onClose}>
          <X aria-hidden />
        </Button>
      </header>
      <Rows {...props} choices={choices} onResume={resumeVoice} />
    </div>
  )
}
