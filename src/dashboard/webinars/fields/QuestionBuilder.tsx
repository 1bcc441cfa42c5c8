/*
 * Lets a host edit the registration questions of a webinar draft: those asked now, suggestions to
 * add with one press, and an input for a question of their own. It keeps no state itself. The list
 * and the half-typed question both live in the draft, and each edit hands a whole new list to set.
 * The helpers from registrationQuestions compute changes, removals and typed additions, so the
 * rows only report what was pressed. Words that were typed but not added stay in the draft, where
 * commitTyped can still add them.
 */
import { Check, Lock, Plus, X } from 'lucide-react'
import { useId } from 'react'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import { Input } from '@/components/ui/Input'
import { useTranslation } from '@/lib/language/translate'
import { DEFAULT_BRAND_PRIMARY } from '@/public/model/page/landingTemplate'
import {
  isLockedField,
  type RegistrationField,
  SUGGESTED_REGISTRATION_FIELDS,
} from '@/public/model/webinar/registrationFields'
import { onEnter } from '../../schedule/fields/inputs'
import type { FieldsProps } from '../../schedule/form/useFormDraft'
import { addCustomQuestion, changeQuestion, removeQuestion } from './registrationQuestions'
import type { WebinarDraft } from './webinarDraft'

interface RowProps {
  question: RegistrationField
  color: string
  onRequire: (required: boolean) => void
  onRemove: () => void
}

/**
 * A locked question shows a disabled checkbox and a lock where others have the remove button. This
 * is only the visible half of the rule: removeQuestion keeps a locked question even if onRemove
 * were called. The checkbox is left out entirely while a question is not enabled.
 */
function RegistrationQuestionRow({ question, color, onRequire, onRemove }: RowProps) {
  const t = useTranslation()
  const [label, isLocked] = [t(question.label), isLockedField(question)]
  return (
    <li
      className="flex min-h-11 items-center gap-3 rounded-lg pr-1 pl-3 text-sm"
      style={{ background: `color-mix(in srgb, ${color} 11%, transparent)` }}
    >
      <span
        className="grid size-4.5 shrink-0 place-items-center rounded-[5px] text-white"
        style={{ background: color }}
      >
        <Check aria-hidden className="size-3 stroke-3" />
      </span>
      <span className="min-w-0 flex-1 py-2 font-medium wrap-anywhere">{label}</span>
      {question.enabled && (
        <label className="flex items-center gap-2 text-xs text-muted-foreground">
          <Checkbox
            aria-label={t('Require {field}', { field: label })}
            checked={question.required}
            disabled={isLocked}
            onCheckedChange={(checked) => onRequire(checked === true)}
          />
          {t('Required')}
        </label>
      )}
      {isLocked ? (
        <Lock aria-hidden className="mx-2.5 size-4 text-muted-foreground/60 pointer-coarse:mx-3.5" />
      ) : (
        <Button
          type="button"
          variant="ghost"
          size="icon"
          aria-label={t('Remove {value}', { value: label })}
          onClick={onRemove}
        >
          <X aria-hidden />
        </Button>
      )}
    </li>
  )
}

/** Edits what the registration form asks. */
export function QuestionBuilder({
  values,
  set,
  color = DEFAULT_BRAND_PRIMARY,
}: FieldsProps<WebinarDraft> & { color?: string }) {
  const t = useTranslation()
  const headingId = useId()
  const { registration_fields: questions, typedQuestion } = values
  // Replaces the list alone, so words waiting in the input survive a change to a row or a
  // suggestion.
  const change = (registration_fields: RegistrationField[]) => set({ registration_fields })
  // Adds the question and empties the input in one set. addCustomQuestion returns an unchanged
  // copy for blank words or a question already asked, and the input is emptied then too. Enter
  // does not pass through the button, so its disabled state does not stop two spaces and Enter
  // from getting here; the list then stays as it was.
  const addTyped = () =>
    set({ registration_fields: addCustomQuestion(questions, typedQuestion), typedQuestion: '' })
  // Compared by id, so a suggestion disappears once it is asked and returns when its question is
  // removed. With none left the wrapper has no children, and empty:hidden takes its gap away.
  const suggestions = SUGGESTED_REGISTRATION_FIELDS.filter(
    ({ id }) => !questions.some((asked) => asked.id === id),
  )
  return (
    <div role="group" aria-labelledby={headingId} className="flex flex-col gap-3">
      <p id={headingId} className="text-sm font-medium">
        {t('Registration questions')}
      </p>
      <ul className="flex flex-col gap-1.5">
        {questions.map((question) => (
          <RegistrationQuestionRow
            key={question.id}
            question={question}
            color={color}
            onRequire={(required) => change(changeQuestion(questions, question.id, { required }))}
            onRemove={() => change(removeQuestion(questions, question.id))}
          />
        ))}
      </ul>
      <div className="flex flex-wrap gap-1.5 empty:hidden">
        {suggestions.map((question) => (
          <Button
            key={question.id}
            type="button"
            variant="outline"
            size="sm"
            className="rounded-full border-dashed"
            onClick={() => change([...questions, question])}
          >
            <Plus aria-hidden className="size-3.5" />
            {t(question.label)}
          </Button>
        ))}
      </div>
      <div className="flex gap-2">
        <Input
          aria-label={t('Your own question')}
          placeholder={t('Your own question')}
          maxLength={200}
          value={typedQuestion}
          onChange={({ target }) => set({ typedQuestion: target.value })}
          onKeyDown={onEnter(addTyped)}
        />
        <Button type="button" variant="outline" disabled={!typedQuestion.trim()} onClick={addTyped}>
          {t('Add question')}
        </Button>
      </div>
    </div>
  )
}
