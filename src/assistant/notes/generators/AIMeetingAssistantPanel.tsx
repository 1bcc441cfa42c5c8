/*
 * Draws a stack of collapsible sections in which a user can ask the language model for something
 * about the note. A click on a section's button runs runGenerator through one action that the
 * panel owns and passes to all sections, so they share its busy state. The answer is kept in the
 * section's own state and drawn by the generator's View. Sections stay mounted while closed, so an
 * answer is still there when its section is opened again.
 */
import { Bot, Check, ChevronRight, Copy, RefreshCw, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { type AnyRecord, textOf } from '@protocol/fields'
import { type Action, useAction } from '@/components/actions/useAction'
import { useCopied } from '@/components/clipboard/useCopied'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { toast } from '@/lib/toasts/toast'
import type { MeetingNote } from '../meetingNote'
import { MEETING_ASSISTANT_SECTIONS, type MeetingGenerator, runGenerator } from './meetingGenerators'

function CopyText({ words }: { words: string }) {
  const t = useTranslation()
  const { outcome, copy } = useCopied()
  // copy resolves to a falsy value when it fails, and only then does the right side show the
  // error.
  const onClick = async () => (await copy(words)) || toast.error(t('Unable to copy to clipboard'))
  return (
    <Button size="sm" variant="outline" onClick={() => void onClick()}>
      {outcome === 'copied' ? <Check aria-hidden className="text-success" /> : <Copy aria-hidden />}
      {outcome === 'copied' ? t('Copied!') : t('Copy')}
    </Button>
  )
}

interface GeneratorBodyProps {
  generator: MeetingGenerator
  note: MeetingNote
  /** Shared: one thing is generated at a time. */
  generating: Action<[() => Promise<void>]>
}

/**
 * Draws either the invitation to generate or the answer. The answer lives as long as this body
 * stays mounted; a new note prop does not clear it.
 */
function GeneratorBody({ generator, note, generating }: GeneratorBodyProps) {
  const t = useTranslation()
  const [answer, setAnswer] = useState<AnyRecord | null>(null)
  const { icon: Icon, View } = generator
  // The flag belongs to the shared action, so while one section works, the others without an
  // answer show the spinner and a disabled button too.
  const { isBusy } = generating
  // An earlier answer stays visible until the new one arrives. If runGenerator gives null, the
  // section returns to its empty state, even when it had an answer before.
  const generate = () => void generating.run(async () => setAnswer(await runGenerator(generator, note)))
  // This early return must stay below the hooks, which React needs in the same order on each
  // render.
  if (!answer)
    return (
      <div className="flex flex-col items-center gap-3 pt-2 pb-8 text-muted-foreground">
        <Icon aria-hidden strokeWidth={1.25} className="size-10 opacity-60" />
        <p>{t('No content generated yet')}</p>
        <Button disabled={isBusy} onClick={generate}>
          {isBusy ? <Spinner /> : <Sparkles aria-hidden />}
          {isBusy ? t('Generating...') : t(generator.button)}
        </Button>
      </div>
    )
  // The copy button depends on answer.text, so answers made of other fields, such as suggestions,
  // have none.
  return (
    <div className="flex flex-col gap-3 px-4 pb-4">
      <View answer={answer} />
      <div className="flex gap-2">
        {textOf(answer.text) && <CopyText words={textOf(answer.text)} />}
        <Button size="sm" variant="outline" onClick={generate}>
          <RefreshCw aria-hidden />
          {t(generator.again)}
        </Button>
      </div>
    </div>
  )
}

/** Four things that the language model makes of a meeting, each only when asked. Nothing of it is stored. */
export function AIMeetingAssistantPanel({ transcript }: { transcript: MeetingNote }) {
  const t = useTranslation()
  // Holds the open generator itself, or undefined when all are closed. At most one is open, the
  // first one at the start.
  const [open, setOpen] = useState(MEETING_ASSISTANT_SECTIONS[0])
  // The action takes its work as an argument, which lets a single action serve all sections.
  const generating = useAction((work: () => Promise<void>) => work())
  // A section without isFor is kept: ?? replaces the undefined of the skipped call with true, but
  // lets a real false stand.
  return (
    <Card className="overflow-hidden text-sm">
      <header className="flex items-center gap-3 p-4">
        <span className="grid size-10 shrink-0 place-items-center rounded-xl bg-primary/15 text-primary">
          <Bot aria-hidden className="size-5" />
        </span>
        <div>
          <h2 className="text-base font-semibold">{t('AI Meeting Assistant')}</h2>
          <p className="text-muted-foreground">
            {t('Get AI-powered insights and assistance for your meeting')}
          </p>
        </div>
      </header>
      {MEETING_ASSISTANT_SECTIONS.filter(({ isFor }) => isFor?.(transcript) ?? true).map((generator) => {
        // Compared by identity, which works because the generators are constants of their module
        // and filter passes on the same objects.
        const isOpen = generator === open
        // The body is collapsed by a grid row going from 1fr to 0fr, which can be animated without
        // knowing its height. Since the closed body is still in the page, inert keeps its buttons
        // out of reach of the keyboard.
        return (
          <section key={generator.title} className="border-t">
            <button
              type="button"
              aria-expanded={isOpen}
              className="flex h-12 w-full items-center gap-2.5 px-4 font-medium -outline-offset-2 outline-ring hover:bg-accent/40 focus-visible:outline-2"
              onClick={() => setOpen(isOpen ? undefined : generator)}
            >
              <generator.icon aria-hidden className="size-4 text-primary" />
              {t(generator.title)}
              <ChevronRight
                aria-hidden
                className={cn(
                  'ml-auto size-4 text-muted-foreground transition-transform',
                  isOpen && 'rotate-90',
                )}
              />
            </button>
            <div
              inert={!isOpen}
              className={cn(
                'grid duration-300 motion-safe:transition-[grid-template-rows]',
                isOpen ? 'grid-rows-[1fr]' : 'grid-rows-[0fr]',
              )}
            >
              <div className="overflow-hidden">
                <GeneratorBody generator={generator} note={transcript} generating={generating} />
              </div>
            </div>
          </section>
        )
      })}
    </Card>
  )
}
