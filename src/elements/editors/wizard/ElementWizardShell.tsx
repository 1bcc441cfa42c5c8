/*
 * Lays out a step-by-step editor in a dialog and decides which moves are allowed at any moment.
 * The parent owns the current step, the folder and the saving state; the shell asks for changes
 * through callbacks and keeps only the preview toggle, the travel direction and the number of
 * running uploads. A missing required folder or a running upload blocks the main button and the
 * step bars. The main button moves on until the last step, where it saves instead. Input in the
 * step body is noted, and closing goes through the same hook that noted it.
 */
import { Check, ChevronLeft, ChevronRight, Eye, EyeOff, X, type LucideIcon } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import { translateErrorMessage, type RawErrorMessage } from '@/lib/language/errorText'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { ElementFolder } from '../../records/common/elementRecord'
import type { CreateFolder } from '../router/ElementEditorProps'
import { RunningUploads } from '../shared/files/useFileUpload'
import { useTypedWork } from '../shared/useTypedWork'
import { FolderCard, keepEscapeInField } from './FolderCard'
import { ScaledStagePreview } from './MockStagePreview'
import { BottomStepBar, TopStepBar, type WizardStep } from './StepBars'
import './wizard.css'

/**
 * Ties the footer hint to the main button through aria-describedby, so a screen reader can tell
 * why the button is disabled.
 */
const FOLDER_HINT_ID = 'element-wizard-folder-hint'

export interface ElementWizardShellProps {
  title?: string
  icon?: LucideIcon
  /** Six hexadecimal digits after "#". */
  accentColor?: string
  /**
   * Without steps the shell acts as a single page: no step bars, and the main button saves at
   * once.
   */
  steps?: readonly WizardStep[]
  /**
   * Counts from zero; the header shows it plus one.
   */
  currentStep?: number
  /** The body of the current step. */
  children?: ReactNode
  /** Shown above the body. */
  error?: RawErrorMessage
  /**
   * When it is empty, both the panel and its toggle are left out.
   */
  preview?: ReactNode
  /** "studio" lays the preview over a mock stage, "raw" gives it a bare dark box. */
  previewMode?: 'studio' | 'raw' | 'none'
  /**
   * Unless it is set, the preview toggle is hidden below the xl breakpoint.
   */
  showPreviewOnMobile?: boolean
  /**
   * Gates the main button only, for Next as well as for saving. Left out, it counts as true.
   */
  canProceed?: boolean
  /**
   * Asked only for jumps through the step bars. Back and Next do not consult it, and without it
   * each step passes this check.
   */
  canAccessStep?: (index: number) => boolean
  /**
   * While true, the dialog cannot be closed, and the folder card and the main button are locked.
   */
  isSaving?: boolean
  saveLabel?: string
  /**
   * Only changes the default label of the save button, and saveLabel wins over it.
   */
  editMode?: boolean
  folders?: readonly ElementFolder[]
  folderId?: string
  /**
   * Has an effect only together with onFolderChange, since a user who cannot pick a folder must
   * not be held up for lacking one.
   */
  folderRequired?: boolean
  /**
   * Replaces the default hint, which appears while a required folder is missing.
   */
  folderHelpText?: string
  /**
   * A request only: the body changes once the parent passes the new currentStep.
   */
  onStepChange?: (index: number) => void
  /** Without it no folder is asked for. */
  onFolderChange?: (folderId: string) => void
  onCreateFolder?: CreateFolder
  onSave?: () => void
  onClose?: () => void
}

/**
 * Any mode but "raw" ends up on the mock stage, an undefined one included. The data attribute
 * turns false into undefined because React would otherwise write it out as the text "false", and a
 * selector that tests for its presence would still match.
 */
function PreviewPanel({ preview, previewMode, showPreviewOnMobile }: ElementWizardShellProps) {
  const t = useTranslation()
  return (
    <aside
      aria-label={t('Live Preview')}
      className="element-wizard-preview dark bg-background text-foreground"
      data-on-phones={showPreviewOnMobile || undefined}
    >
      <p className="flex items-center gap-2 text-xs font-medium text-muted-foreground">
        <span className="size-1.5 rounded-full bg-stage-success motion-safe:animate-breathe" />
        {t('Live Preview')}
      </p>
      {previewMode === 'raw' ? (
        <div className="relative isolate min-h-0 flex-1 overflow-auto rounded-xl border bg-stage-tile">
          {preview}
        </div>
      ) : (
        <div className="min-h-0 flex-1">
          <ScaledStagePreview>{preview}</ScaledStagePreview>
        </div>
      )}
    </aside>
  )
}

function PreviewToggle({
  isShown,
  className,
  onToggle,
}: {
  isShown: boolean
  className?: string
  onToggle: () => void
}) {
  const t = useTranslation()
  return (
    <Button
      type="button"
      variant="ghost"
      size="sm"
      data-testid="element-wizard-preview-toggle"
      aria-pressed={isShown}
      title={isShown ? t('Hide live preview') : t('Show live preview')}
      className={className}
      onClick={onToggle}
    >
      {isShown ? <EyeOff aria-hidden /> : <Eye aria-hidden />}
      <span className="max-md:sr-only">{isShown ? t('Hide Preview') : t('Show Preview')}</span>
    </Button>
  )
}

/**
 * The icon's background is the accent color with 26 appended as a hexadecimal alpha: #6a1fbf
 * becomes #6a1fbf26, which is 38/255 or about 15% opaque. A short form such as #abc would turn
 * into an invalid five-digit color, hence the six digits asked for in the props.
 */
function WizardHeader({
  title,
  icon: Icon,
  accentColor,
  step,
  number,
  children,
}: Pick<ElementWizardShellProps, 'title' | 'icon' | 'accentColor' | 'children'> & {
  step?: WizardStep
  number: number
}) {
  const t = useTranslation()
  return (
    <header className="flex items-center gap-3 border-b px-4 py-3 sm:px-6 sm:py-4">
      {Icon && (
        <span
          className="grid size-10 shrink-0 place-items-center rounded-xl"
          style={{
            color: `color-mix(in oklab, ${accentColor} 75%, currentColor)`,
            background: `${accentColor}26`,
          }}
        >
          <Icon aria-hidden className="size-5" />
        </span>
      )}
      <div className="min-w-0 flex-1">
        <DialogTitle className="truncate text-base">{title ?? t('New Element')}</DialogTitle>
        <DialogDescription className="line-clamp-1 text-xs">
          {step && t('Step {number}: {name}', { number, name: step.description ?? step.label })}
        </DialogDescription>
      </div>
      {children}
    </header>
  )
}

/**
 * While saving, the spinner replaces icon and text, so the label moves to aria-label to keep the
 * button's name. The button is disabled at the same time, which prevents a second save by a double
 * press.
 */
function MainButton({
  isLast,
  isEnabled,
  describedBy,
  onClick,
  isSaving,
  saveLabel,
  editMode,
}: ElementWizardShellProps & {
  isLast: boolean
  isEnabled: boolean
  describedBy?: string
  onClick: () => void
}) {
  const t = useTranslation()
  const save = saveLabel ?? (editMode ? t('Save Changes') : t('Create'))
  return (
    <Button
      type="button"
      className="min-w-24"
      aria-label={isSaving ? save : undefined}
      aria-busy={isSaving}
      aria-describedby={describedBy}
      disabled={isSaving || !isEnabled}
      onClick={onClick}
    >
      {isSaving && <Spinner />}
      {!isSaving && isLast && (
        <>
          <Check aria-hidden />
          {save}
        </>
      )}
      {!isSaving && !isLast && (
        <>
          {t('Next')}
          <ChevronRight aria-hidden />
        </>
      )}
    </Button>
  )
}

/** The frame of the classic editors: header, steps, folder, live preview and footer. It is open while it is mounted. */
export function ElementWizardShell(props: ElementWizardShellProps) {
  const { steps = [], currentStep: current = 0, accentColor = '#6a1fbf', folders = [], folderId = '' } = props
  const { isSaving = false, canProceed = true, error, onFolderChange, onCreateFolder } = props
  const t = useTranslation()
  const [showsPreview, setShowsPreview] = useState(true)
  const [travel, setTravel] = useState<'forward' | 'back'>()
  const { leave, noteInput } = useTypedWork()
  // The setter is handed down to the step body through RunningUploads, so uploads started there
  // are counted here. A step change remounts the body, which is why Back, Next and the step bars
  // wait until the count is back at zero.
  const [uploads, countUploads] = useState(0)
  const isUploading = uploads > 0

  // With three steps only index 2 is the last. With none the comparison is 0 >= -1, so the main
  // button saves straight away.
  const isLast = current >= steps.length - 1
  // Blocks saving, Next and the step bars, but not the Back button.
  const lacksFolder = !!onFolderChange && !!props.folderRequired && !folderId
  const hint = lacksFolder
    ? (props.folderHelpText ?? t('Please choose a folder to save this element.'))
    : undefined
  // The footer repeats the hint only on the last step, next to the save button it explains.
  // MainButton uses the same flag, so aria-describedby never points to a paragraph that is not
  // rendered.
  const showsFooterHint = lacksFolder && isLast && !isSaving
  const hasPreview = !!props.preview && props.previewMode !== 'none'
  // The direction is set before the parent is told, so the body that mounts for the new step
  // already carries it in data-travel. Going from index 1 to 2 gives "forward", from 2 to 1
  // "back".
  const onOpen = (index: number) => {
    setTravel(index > current ? 'forward' : 'back')
    props.onStepChange?.(index)
  }
  // The current step is not a target either. The caller's own rule is asked last, after the
  // shell's blocks.
  const isReachable = (index: number) =>
    index !== current && !lacksFolder && !isUploading && (props.canAccessStep?.(index) ?? true)
  // Both step bars get the same object, so they cannot disagree about which steps can be reached.
  const stepBar = { steps, current, isReachable, onOpen }
  // Does nothing during a save. Otherwise onClose is handed to leave as a callback instead of
  // being called directly, so that the hook which notes typed input comes before the closing.
  const close = () => isSaving || void leave(() => props.onClose?.())

  return (
    <Dialog open onOpenChange={close}>
      <DialogContent
        closeButton={false}
        className="element-wizard flex max-w-6xl flex-col gap-0 overflow-visible p-0"
        onEscapeKeyDown={keepEscapeInField}
      >
        <WizardHeader
          title={props.title}
          icon={props.icon}
          accentColor={accentColor}
          step={steps[current]}
          number={current + 1}
        >
          {steps.length > 1 && <TopStepBar {...stepBar} color={accentColor} />}
          {hasPreview && (
            <PreviewToggle
              isShown={showsPreview}
              className={cn(!props.showPreviewOnMobile && 'max-xl:hidden')}
              onToggle={() => setShowsPreview(!showsPreview)}
            />
          )}
          <Button
            type="button"
            variant="ghost"
            size="icon"
            aria-label={t('Close')}
            disabled={isSaving}
            onClick={close}
          >
            <X aria-hidden />
          </Button>
        </WizardHeader>
        <div className="flex min-h-0 flex-1 max-md:flex-col">
          <div className="min-h-0 min-w-0 flex-1 overflow-x-hidden overflow-y-auto overscroll-contain">
            <div className="mx-auto flex max-w-3xl flex-col gap-6 p-4 sm:p-6">
              {onFolderChange && (
                <FolderCard {...{ folders, folderId, hint, isSaving, onFolderChange, onCreateFolder }} />
              )}
              {error && (
                <Alert ref={revealError}>
                  {translateErrorMessage(t, error) || t('Something went wrong. Please try again.')}
                </Alert>
              )}
              <div
                key={current}
                data-travel={travel}
                className="element-wizard-step flex flex-col gap-6"
                onInput={noteInput}
              >
                <RunningUploads value={countUploads}>{props.children}</RunningUploads>
              </div>
            </div>
          </div>
          {hasPreview && showsPreview && <PreviewPanel {...props} />}
        </div>
        <footer className="flex items-center gap-2 border-t px-4 py-2.5 sm:px-6">
          {current > 0 && (
            <Button
              type="button"
              variant="outline"
              disabled={isUploading}
              onClick={() => onOpen(current - 1)}
            >
              <ChevronLeft aria-hidden />
              <span className="max-sm:sr-only">{t('Back')}</span>
            </Button>
          )}
          <div className="flex min-h-11 min-w-0 flex-1 items-center justify-center-safe overflow-x-auto [scrollbar-width:none]">
            {steps.length > 1 && <BottomStepBar {...stepBar} />}
          </div>
          {showsFooterHint && (
            <p id={FOLDER_HINT_ID} className="text-right text-xs text-warning max-sm:sr-only">
              {hint}
            </p>
          )}
          <MainButton
            {...props}
            isLast={isLast}
            isEnabled={canProceed && !lacksFolder && !isUploading}
            describedBy={showsFooterHint ? FOLDER_HINT_ID : undefined}
            onClick={() => (isLast ? props.onSave?.() : onOpen(current + 1))}
          />
        </footer>
      </DialogContent>
    </Dialog>
  )
}

/** The field that was wrong may lie far down a long step. */
function revealError(alert: HTMLElement | null): void {
  // Used as a ref callback, so it runs when the alert appears and gets null when it goes. It must
  // stay outside the component: an inline function would be new on each render and would scroll
  // the user back to the alert every time. With "nearest" an alert already in view causes no
  // scrolling.
  alert?.scrollIntoView({ block: 'nearest' })
}
