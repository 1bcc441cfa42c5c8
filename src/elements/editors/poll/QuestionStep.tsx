/*
 * Edits what a poll asks and which answers it takes. The fields are controlled by the draft, and
 * edits go back through patch, or through patchGroup for the rating settings. The kind of poll
 * decides what else appears: option rows for the kinds whose answers the host writes, a slider for
 * ratings, and neither for yes or no. hasOwnOptions makes that decision here and also in the
 * modal, for its completeness check and the saved payload, so the three agree.
 */
import { CircleDot, ListChecks, Plus, Star, ThumbsUp, X } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { createPollOption, POLL_OPTION_COUNT, type PollOption, type PollPayload } from '../../records/poll'
import { ColorSwatchInput, EditorSection, OptionCardGroup, SettingSliderRow } from '../shared/controls'
import type { ElementDraft } from '../shared/useElementDraft'

/** Whether the host writes the answers; the other kinds of poll bring their own. */
export const hasOwnOptions = ({ poll_type: kind }: PollPayload) => kind !== 'yes_no' && kind !== 'rating'

/**
 * Keeps no copy of the options. An edit builds a new array and hands it to onChange, and the rows
 * change when the parent passes it back.
 */
function OptionRows({
  options,
  onChange,
}: {
  options: PollOption[]
  onChange: (options: PollOption[]) => void
}) {
  const t = useTranslation()
  // The limits are kept by the buttons: removing is disabled at the minimum, and the add button
  // disappears at the maximum. A new option gets the current length as its index, so the fourth
  // one is created with 3, in line with the zero-based indexes of the first two in a new draft.
  return (
    <div className="flex flex-col gap-2">
      {options.map((option, index) => {
        // Counts from 1 and names the row in its input, color picker and remove button. After a
        // removal the rows below move up a number.
        const label = t('Option {number}', { number: index + 1 })
        // Merges the changed fields over the option, so a new color keeps the text and the other
        // way round. The with method returns a copy, which leaves the draft's own array untouched.
        const change = (fields: Partial<PollOption>) =>
          onChange(options.with(index, { ...option, ...fields }))
        // Two blank options look alike, so the position serves as key. It doesn't change while
        // somebody types, so the input keeps its focus, and the values come from props, so a
        // removal leaves no old text in a row.
        return (
          <div key={index} className="flex gap-2">
            <ColorSwatchInput
              label={t('Pick a color: {label}', { label })}
              value={option.color}
              onChange={(color) => change({ color })}
            />
            <Input
              aria-label={label}
              placeholder={label}
              maxLength={120}
              value={option.text}
              onChange={({ target }) => change({ text: target.value })}
            />
            <Button
              variant="ghost"
              size="icon"
              aria-label={t('Remove {name}', { name: label })}
              disabled={options.length <= POLL_OPTION_COUNT.min}
              onClick={() => onChange(options.toSpliced(index, 1))}
            >
              <X aria-hidden />
            </Button>
          </div>
        )
      })}
      {options.length < POLL_OPTION_COUNT.max && (
        <Button
          variant="outline"
          className="border-dashed"
          onClick={() => onChange([...options, createPollOption('', options.length)])}
        >
          <Plus aria-hidden />
          {t('Add option')}
        </Button>
      )}
    </div>
  )
}

/** What is asked, and what can be answered. */
export function QuestionStep({ draft, patch, patchGroup }: ElementDraft<PollPayload>) {
  const t = useTranslation()
  // A change of kind patches poll_type alone. Options already written stay in the draft and show
  // up again when the host goes back from "Yes or no" to "Single choice". The slider sets the
  // number of stars from 2 to 10.
  return (
    <>
      <TextField
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- the dialog opens on its first field
        autoFocus
        label={t('Question')}
        placeholder={t('What should we cover next?')}
        maxLength={300}
        value={draft.question}
        onChange={(question) => patch({ question })}
      />
      <OptionCardGroup
        label={t('Kind of answer')}
        value={draft.poll_type}
        onChange={(kind) => patch({ poll_type: kind })}
        options={[
          {
            value: 'multiple_choice',
            icon: CircleDot,
            label: t('Single choice'),
            description: t('Everyone picks one option'),
          },
          {
            value: 'multiple_answer',
            icon: ListChecks,
            label: t('Multiple answers'),
            description: t('Everyone ticks all that apply'),
          },
          { value: 'yes_no', icon: ThumbsUp, label: t('Yes or no'), description: t('A quick show of hands') },
          { value: 'rating', icon: Star, label: t('Rating'), description: t('Everyone gives stars') },
        ]}
      />
      {hasOwnOptions(draft) && (
        <EditorSection title={t('Options')} description={t('At least two, and up to ten.')}>
          <OptionRows options={draft.options} onChange={(options) => patch({ options })} />
        </EditorSection>
      )}
      {draft.poll_type === 'rating' && (
        <SettingSliderRow
          label={t('Stars')}
          min={2}
          max={10}
          value={draft.rating_settings.max_value}
          onChange={(stars) => patchGroup('rating_settings', { max_value: stars })}
        />
      )}
      <TextField
        label={t('Name')}
        help={t('Only shown in your library. Left empty, the question is used.')}
        maxLength={120}
        value={draft.name}
        onChange={(name) => patch({ name })}
      />
    </>
  )
}
