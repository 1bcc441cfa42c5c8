/*
 * Frames the whole contract editor: a header with steps and tools, the body of the current step,
 * and a footer. One `ContractEditor` object holds the state for the life of the component; the
 * parts subscribe to `editor.state` through `useLive` and change it through the editor's methods
 * or by patching the state. The page registry is created here, above the steps, so that the
 * current page is kept when the step changes. Closing goes through the unsaved-work guard before
 * the host hears of it.
 */
import { Redo2, Undo2, X } from 'lucide-react'
import { type KeyboardEvent, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { StepBar, type Step } from '../controls/StepBar'
import { useOpenQuestion } from '../controls/useOpenQuestion'
import { DiscardQuestion } from '../core/dialog/DiscardQuestion'
import { type PageRegistry, usePageRegistry } from '../core/viewer/usePageRegistry'
import { scrollToPage } from '../core/viewer/viewPosition'
import { DocumentStep } from './document/DocumentStep'
import { EditorFooter } from './EditorFooter'
import { PagesStep } from './PagesStep'
import { ContractEditor, STEP, stepOf, UPLOADING } from './state/ContractEditor'
import type { EditorInputs } from './state/editorInputs'
import { commandForKey } from './state/editorKeys'
import './editor.css'

/**
 * The position in this list is the step number that `STEP` and `stepOf` are compared with, so the
 * order must match theirs.
 */
const STEP_NAMES = [text('Document'), text('Fields'), text('Signing order'), text('Settings')]

export interface ContractFieldEditorProps extends EditorInputs {
  /** Called once the host has agreed to lose what is not saved. */
  onCancel: () => void
  onDirtyChange?: (isDirty: boolean) => void
}

/**
 * Builds the step bar from the draft's problems. With step 2 current and a problem in step 1 that
 * is not highlighted, step 0 is done, step 1 has no mark, and steps 2 and 3 are not done. If a
 * step were both done and wrong, the later spread makes it wrong.
 */
function stepsOf(editor: ContractEditor): Step[] {
  const { problems, highlightedProblems, draft } = editor
  const { step: current, operation } = editor.state.get()
  return STEP_NAMES.map((label, step) => {
    const isWrong = highlightedProblems.some((problem) => stepOf(problem) === step)
    const isDone = step < current && !problems.some((problem) => stepOf(problem) === step)
    // No step opens during an operation. A sent copy has no document step, and the other steps
    // need a document to show.
    const canOpen = !operation && (step === STEP.document ? !editor.isCopy : draft.document !== null)
    return {
      label,
      ...(isDone && { state: 'done' }),
      ...(isWrong && { state: 'wrong' }),
      ...(canOpen && { open: () => editor.state.patch({ step }) }),
    }
  })
}

function EditorHeader({ editor, onClose }: { editor: ContractEditor; onClose: () => void }) {
  const t = useTranslation()
  // `stepsOf` and the editor's getters are read during render, so this subscription is what keeps
  // the bar and the disabled tools up to date.
  const { history, step, operation } = useLive(editor.state)
  const { name, templateId } = history.present
  const templateMode = templateId ? t('Edit contract') : t('New contract')
  const tools = [
    { label: t('Undo'), Icon: Undo2, run: editor.undo, isOff: editor.isLocked || history.past.length === 0 },
    {
      label: t('Redo'),
      Icon: Redo2,
      run: editor.redo,
      isOff: editor.isLocked || history.future.length === 0,
    },
    { label: t('Close editor'), Icon: X, run: onClose, isOff: operation !== null },
  ]
  return (
    <header className="grid grid-cols-[minmax(0,1fr)_auto] items-center gap-x-4 border-b px-2 pt-2 @5xl:grid-cols-[minmax(0,1fr)_auto_minmax(0,1fr)] @5xl:pb-2">
      <div className="pl-2">
        <p className="text-xs text-muted-foreground">{editor.isCopy ? t('Edit sent copy') : templateMode}</p>
        <h2 className="truncate text-base font-semibold">{name || t('Untitled contract')}</h2>
      </div>
      <div className="@max-5xl:order-1 @max-5xl:col-span-2">
        <StepBar steps={stepsOf(editor).map((one) => ({ ...one, label: t(one.label) }))} current={step} />
      </div>
      <div className="flex justify-end">
        {tools.map(({ label, Icon, run, isOff }) => (
          <Button
            key={label}
            type="button"
            variant="ghost"
            size="icon"
            aria-label={label}
            title={label}
            disabled={isOff}
            onClick={run}
          >
            <Icon aria-hidden />
          </Button>
        ))}
      </div>
    </header>
  )
}

/**
 * Shortcuts work only while the editor has the focus. A field that is deleted or a button that is
 * disabled would lose it.
 */
function useKeptFocus(editor: ContractEditor) {
  const root = useRef<HTMLElement>(null)
  useEffect(() => {
    // Holds the latest scheduled check. Cancelling it before scheduling the next turns a burst of
    // state changes into one check.
    let frame = 0
    const takeLostFocus = () => {
      // The browser falls back to the body when the focused element is removed. Focus that sits on
      // a working control, here or elsewhere on the page, is left alone.
      const focused = document.activeElement
      if (focused === document.body || focused?.matches(':disabled'))
        root.current?.focus({ preventScroll: true })
    }
    // The check waits for a frame because the state changes before React has removed or disabled
    // anything.
    const stop = editor.state.subscribe(() => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(takeLostFocus)
    })
    root.current?.focus({ preventScroll: true })
    return () => {
      stop()
      cancelAnimationFrame(frame)
    }
  }, [editor])
  return root
}

function showPage({ setCurrentPage, pageNodes }: PageRegistry, page: number) {
  setCurrentPage(page)
  scrollToPage(pageNodes, page)
}

/** Turns a PDF into a contract, or changes a sent copy. It fills its parent; a new `key` starts another contract. */
export function ContractFieldEditor(props: ContractFieldEditorProps) {
  const t = useTranslation()
  // The initializer runs for the first render only, so new initial props do not replace the
  // editor; that takes a new `key`.
  const [editor] = useState(() => new ContractEditor(props))
  // Without a dependency list this runs after each render, so the editor works with the latest
  // props. Layout effects run before ordinary ones, so the first `connect` comes before `open`.
  useLayoutEffect(() => editor.connect(props))
  useEffect(() => editor.open(), [editor])
  const { step, operation } = useLive(editor.state)
  const registry = usePageRegistry()
  const root = useKeptFocus(editor)
  const question = useOpenQuestion()

  const { isDirty } = editor
  // An effect event calls the newest `onDirtyChange` without making the effect below run again
  // when the host passes a new function.
  const tellDirty = useEffectEvent((is: boolean) => props.onDirtyChange?.(is))
  useEffect(() => {
    if (!isDirty) return undefined
    tellDirty(true)
    // Runs when the draft becomes clean and also on unmount, so a host that was told true is told
    // false in the end. An editor that never was dirty reports nothing.
    return () => tellDirty(false)
  }, [isDirty])
  // A running upload counts as unsaved work too, even if the draft has no changes yet.
  const leave = useUnsavedWork(isDirty || operation === UPLOADING, question.ask)

  const handleKey = (event: KeyboardEvent) => {
    // Keys typed into a control belong to that control: undo there must change its text, not the
    // contract.
    const isTyping =
      event.target instanceof Element && event.target.closest('input, textarea, select, [contenteditable]')
    const command = isTyping ? undefined : commandForKey(editor, event)
    if (!command) return
    // Escape keeps its default action; for other commands the browser's own shortcut is
    // suppressed. Keys without a command pass through untouched, while a handled one does not
    // reach handlers further out.
    if (event.key !== 'Escape') event.preventDefault()
    event.stopPropagation()
    command()
  }

  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- the shortcuts of all that is inside
    <section
      ref={root}
      tabIndex={-1}
      aria-label={t('Contract editor')}
      aria-busy={operation !== null}
      className="hv-editor @container flex size-full min-h-0 min-w-0 flex-col overflow-hidden rounded-xl border bg-card text-sm text-card-foreground outline-none"
      onKeyDown={handleKey}
    >
      <EditorHeader editor={editor} onClose={() => void leave(props.onCancel)} />
      {step === STEP.document ? (
        <DocumentStep editor={editor} onPage={registry.setCurrentPage} />
      ) : (
        <PagesStep editor={editor} registry={registry} timeZone={props.host?.timeZone} />
      )}
      <EditorFooter editor={editor} onPage={(page) => showPage(registry, page)} />
      {question.isOpen && <DiscardQuestion answer={question.answer} />}
    </section>
  )
}
