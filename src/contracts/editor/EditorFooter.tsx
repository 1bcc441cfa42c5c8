/*
 * Shows the error or highlighted problems, the state of the save, and the buttons that move
 * between steps or save. Everything is derived from the shared editor: `useLive` triggers the
 * render and the editor's getters supply the rest. A click on a problem goes back into the editor
 * through `showProblem` and, for a field, out through `onPage` to bring its page into view.
 */
import { ArrowRight, CircleCheck } from 'lucide-react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { ContractProblem } from '../core/document/validateContract'
import { type ContractEditor, FIX_FIRST, STEP } from './state/ContractEditor'

interface EditorFooterProps {
  editor: ContractEditor
  onPage: (page: number) => void
}

function Problems({ editor, onPage }: EditorFooterProps) {
  const t = useTranslation()
  const { error } = useLive(editor.state)
  const problems = editor.highlightedProblems
  // An error takes the headline, but the list below still shows any highlighted problems. With
  // neither, nothing is rendered.
  const headline = error ?? (problems.length > 0 && FIX_FIRST)
  if (!headline) return null
  // `showProblem` runs first, and the page follows only if the problem's key is the id of a field
  // in the draft. Other problems, such as one with the name, have no page to scroll to.
  const show = (problem: ContractProblem) => {
    editor.showProblem(problem)
    const field = editor.draft.fields.find(({ id }) => id === problem.key)
    if (field) onPage(field.page)
  }
  return (
    <Alert className="max-h-28 w-full overflow-y-auto py-2">
      <p className="font-medium">{t(headline)}</p>
      <ul className="flex flex-wrap gap-x-5">
        {problems.map((problem) => (
          <li key={problem.key + problem.message}>
            <button
              type="button"
              className="focus-ring rounded-sm py-1 text-left underline decoration-foreground/30 underline-offset-4 hover:decoration-foreground pointer-coarse:py-2"
              onClick={() => show(problem)}
            >
              {t(problem.sentence, problem.values)}
            </button>
          </li>
        ))}
      </ul>
    </Alert>
  )
}

function Status({ editor }: { editor: ContractEditor }) {
  const t = useTranslation()
  // The order decides what is shown: a running operation hides the rest, and unsaved changes hide
  // an earlier save, so "Saved" never stands beside newer edits.
  const { operation, wasSaved } = useLive(editor.state)
  if (operation)
    return (
      <>
        <Spinner /> {t(operation)}
      </>
    )
  if (editor.isDirty) return <span className="@max-lg:sr-only">{t('Unsaved changes')}</span>
  return (
    wasSaved && (
      <>
        <CircleCheck aria-hidden className="size-4 shrink-0 text-success" /> {t('Saved')}
      </>
    )
  )
}

/** What keeps the contract from being saved, how the save stands, and the way on. */
export function EditorFooter(props: EditorFooterProps) {
  const { editor } = props
  const t = useTranslation()
  const { step } = useLive(editor.state)
  const { isCopy, isLocked, draft } = editor
  // Together with `isFinished` this chooses the buttons. A new contract offers "Save draft" and
  // "Continue" on the fields step, then "Save draft" and "Save template" on the settings step. A
  // saved template offers "Save template" on each step, outlined until the last one.
  const isLastStep = step === STEP.settings
  // A saved template stays a template, whichever step saves it. As a draft it could not be used.
  const isFinished = isCopy || (draft.isTemplate && draft.templateId !== undefined)
  // Only moves, without saving or validating. The bounds are kept by the buttons: "Back" is absent
  // on the first step, which is the fields step for a copy, and "Continue" is absent on the last.
  const goTo = (next: number) => editor.state.patch({ step: next })
  return (
    <footer className="flex flex-wrap items-center justify-end gap-2 border-t px-4 py-3">
      <Problems {...props} />
      <output className="flex flex-1 items-center gap-2 whitespace-nowrap text-muted-foreground">
        <Status editor={editor} />
      </output>
      {step > (isCopy ? STEP.fields : STEP.document) && (
        <Button
          type="button"
          variant="ghost"
          className="@max-lg:hidden"
          disabled={isLocked}
          onClick={() => goTo(step - 1)}
        >
          {t('Back')}
        </Button>
      )}
      {!isFinished && (
        <Button
          type="button"
          variant="outline"
          disabled={isLocked}
          onClick={() => void editor.save({ isUnfinished: true })}
        >
          {t('Save draft')}
        </Button>
      )}
      {(isFinished || isLastStep) && (
        <Button
          type="button"
          variant={isLastStep ? 'default' : 'outline'}
          disabled={isLocked}
          onClick={() => void editor.save()}
        >
          {isCopy ? t('Save and send update') : t('Save template')}
        </Button>
      )}
      {!isLastStep && (
        <Button type="button" disabled={isLocked || !draft.document} onClick={() => goTo(step + 1)}>
          {t('Continue')}
          <ArrowRight aria-hidden />
        </Button>
      )}
    </footer>
  )
}
