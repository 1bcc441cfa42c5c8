/*
 * Runs a dialog with three tabs that ask a language model to create, remix or optimize a preset.
 * useArchitect holds the tab, the prompt and a single outcome; the tab selects the request, ask
 * starts it, and its answer or failure becomes the outcome that Result draws. Applying hands a
 * preset to the caller and closes the dialog once that succeeds, while customizing passes it on to
 * the editor. The prompt survives a change of tab, but a finished outcome is cleared.
 */
import { LayoutTemplate, Shuffle, Sparkles } from 'lucide-react'
import { useState } from 'react'
import type { RoomPreset } from '@protocol/presets/roomPreset'
import { describeFailure, useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { text, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { PresetBuildingState, PresetEmptyNotice, PromptField } from './architectPieces'
import {
  generatePresetFromPrompt,
  generatePresetRemixes,
  suggestPresetOptimizations,
  type ArchitectAnswer,
  type ArchitectMode,
} from './askArchitect'
import { PresetOptimizationList } from './PresetOptimizationList'
import { PresetResultCard } from './PresetResultCard'

export interface PresetArchitectDialogProps {
  /** The tab that is shown first. */
  mode: ArchitectMode
  /** The preset to remix or optimize. */
  existingTemplate?: RoomPreset
  /** Stores a preset, and reports failures itself. An optimized one has an id, a new one none. */
  onApplyTemplate: (preset: RoomPreset) => Promise<unknown>
  /** Opens the editor in this dialog's place. */
  onCustomizeTemplate: (preset: RoomPreset) => void
  /**
   * Called when the user dismisses the dialog and also after a preset has been applied
   * successfully.
   */
  onClose: () => void
}

/**
 * The keys double as tab values and their order is the order of the tabs. The text() entries go
 * through t() when they are shown; `log` goes to the logger untranslated.
 */
const TABS = {
  generate: {
    label: text('Create'),
    button: text('Architect Preset'),
    log: 'AI generation failed:',
    failed: text('Failed to generate preset. Please try again.'),
  },
  variations: {
    label: text('Remix'),
    button: text('Generate 3 Remixes'),
    log: 'AI variations failed:',
    failed: text('Failed to generate variations. Please try again.'),
  },
  suggestions: {
    label: text('Optimize'),
    button: text('Analyze & Suggest'),
    log: 'AI suggestions failed:',
    failed: text('Failed to get suggestions. Please try again.'),
  },
}

/**
 * Has no entry for 'generate', because that tab works from a prompt and needs no source preset.
 * `lacking` is shown in place of the preset when none was handed in.
 */
const SOURCE_WORDS = {
  variations: {
    heading: text('Remixing'),
    lacking: text('Pick a preset first, then come here to remix it into variations.'),
  },
  suggestions: {
    heading: text('Optimizing'),
    lacking: text('Pick a preset first, then come here for AI optimization suggestions.'),
  },
}

/**
 * One value for the whole life of a request: null before asking, 'asking' during it, then an
 * answer or an error. Keeping them in one place means that an old answer can't stand beside a new
 * error.
 */
type Outcome = ArchitectAnswer | { error: string } | 'asking' | null

function useArchitect({
  mode,
  existingTemplate: source,
  onApplyTemplate,
  onClose,
}: PresetArchitectDialogProps) {
  const t = useTranslation()
  // `mode` is only the starting value; if the prop changes while the dialog is mounted, the tab
  // stays where it is.
  const [tab, setTab] = useState(mode)
  const [prompt, setPrompt] = useState('')
  const [outcome, setOutcome] = useState<Outcome>(null)
  // A failure has been told by then.
  const applying = useAction((preset: RoomPreset) => onApplyTemplate(preset).then(onClose, () => {}))
  // Undefined when the current tab lacks its input: a blank prompt for 'generate', a missing
  // source for the other two. A prompt of three spaces trims to an empty string, so it yields no
  // request and the button stays disabled.
  const request = {
    generate: prompt.trim() ? () => generatePresetFromPrompt(prompt) : undefined,
    variations: source && (() => generatePresetRemixes(source)),
    suggestions: source && (() => suggestPresetOptimizations(source)),
  }[tab]
  const canAsk = request !== undefined && outcome !== 'asking'
  return {
    tab,
    prompt,
    setPrompt,
    outcome,
    isApplying: applying.isBusy,
    canAsk,
    // The tabs hand back a plain string; the cast holds because the triggers take their values
    // from the keys of TABS. A running request keeps its 'asking' outcome across the change, so
    // that canAsk stays false and the new tab can't start another beside it.
    chooseTab: (next: string) => {
      setTab(next as ArchitectMode)
      if (outcome !== 'asking') setOutcome(null)
    },
    ask: () => {
      // The disabled button isn't enough, since the keyboard shortcut in PromptField and the retry
      // button call this directly.
      if (!canAsk) return
      setOutcome('asking')
      // `tab` is the one from the render in which ask was called, so the log line and the message
      // fit the request even if the user has changed tabs since.
      request().then(setOutcome, (failure) => {
        logger.error(TABS[tab].log, failure)
        setOutcome({ error: describeFailure(t, failure, t(TABS[tab].failed)) })
      })
    },
    // A rejected onApplyTemplate is swallowed by the action, so the dialog stays open with its
    // proposals and the user can try again.
    apply: (preset: RoomPreset) => void applying.run(preset),
  }
}

function SourcePreset({ tab, source }: { tab: keyof typeof SOURCE_WORDS; source?: RoomPreset }) {
  const t = useTranslation()
  const { heading, lacking } = SOURCE_WORDS[tab]
  if (!source)
    return <PresetEmptyNotice icon={LayoutTemplate} title={t('No preset selected')} message={t(lacking)} />
  return (
    <div className="rounded-xl border bg-muted/50 p-4 wrap-anywhere">
      <p className="text-xs font-medium text-muted-foreground">{t(heading)}</p>
      <p className="font-semibold">{source.name}</p>
      <p className="text-sm text-muted-foreground">{source.description || t('No description')}</p>
    </div>
  )
}

/**
 * Maps each outcome to its display. The order of the checks matters, as each one narrows the type
 * for those below it.
 */
function Result({
  outcome,
  ask,
  apply,
  isApplying,
  existingTemplate,
  onCustomizeTemplate,
}: ReturnType<typeof useArchitect> & PresetArchitectDialogProps) {
  const t = useTranslation()
  if (outcome === null) return null
  // Has to come before the `in` checks: `in` throws on a string.
  if (outcome === 'asking') return <PresetBuildingState />
  // Retrying runs the request of the tab and prompt as they are now, not a stored copy of the
  // failed one.
  if ('error' in outcome) return <ReadFailure message={outcome.error} onRetry={ask} />
  if ('optimizations' in outcome)
    return (
      existingTemplate && (
        <PresetOptimizationList
          {...outcome}
          existingTemplate={existingTemplate}
          isApplying={isApplying}
          onApply={apply}
        />
      )
    )
  if (outcome.proposals.length === 0)
    return (
      <PresetEmptyNotice
        icon={Shuffle}
        title={t('No variations generated')}
        message={t(
          "The AI couldn't generate distinct variations. Try a different preset or tweak the original.",
        )}
      />
    )
  // The key is built from name and changes, as a new proposal has no id yet. The index staggers
  // the cards' entrance.
  return outcome.proposals.map((proposal, index) => (
    <PresetResultCard
      key={proposal.preset.name + proposal.changes}
      proposal={proposal}
      index={index}
      isApplying={isApplying}
      onApply={apply}
      onCustomize={onCustomizeTemplate}
    />
  ))
}

/** Has the language model design, remix or review a preset. It is open for as long as it is mounted. */
export function PresetArchitectDialog(props: PresetArchitectDialogProps) {
  const { existingTemplate, onClose } = props
  const t = useTranslation()
  const architect = useArchitect(props)
  const { tab, outcome } = architect
  // `open` is constant, so a change can only mean closing. On the 'generate' tab the dialog's own
  // autofocus is cancelled because PromptField takes the focus itself after a short delay.
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent
        className="mt-4 max-w-2xl sm:mt-16 sm:max-h-[calc(100dvh-5rem)]"
        onOpenAutoFocus={(event) => tab === 'generate' && event.preventDefault()}
      >
        <DialogHeader>
          <DialogTitle>{t('Preset Architect')}</DialogTitle>
          <DialogDescription>{t('AI-powered room design')}</DialogDescription>
        </DialogHeader>
        <Tabs value={tab} onValueChange={architect.chooseTab}>
          <TabsList>
            {Object.entries(TABS).map(([mode, { label }]) => (
              <TabsTrigger key={mode} value={mode}>
                {t(label)}
              </TabsTrigger>
            ))}
          </TabsList>
          <TabsContent value={tab} className="flex flex-col gap-3">
            {tab === 'generate' ? (
              <PromptField value={architect.prompt} onChange={architect.setPrompt} onSubmit={architect.ask} />
            ) : (
              <SourcePreset tab={tab} source={existingTemplate} />
            )}
            {(tab === 'generate' || existingTemplate) && (
              <Button
                variant={outcome ? 'outline' : 'default'}
                className="self-end"
                disabled={!architect.canAsk}
                onClick={architect.ask}
              >
                <Sparkles aria-hidden />
                {t(TABS[tab].button)}
              </Button>
            )}
            <Result {...props} {...architect} />
          </TabsContent>
        </Tabs>
      </DialogContent>
    </Dialog>
  )
}
