/*
 * Opens the product's dialogs one at a time and prints how the last one ended. The buttons come
 * from QUESTIONS for yes-or-no dialogs and from askName for a line of text. Both paths wait for
 * the dialog's promise and then write to the same answer state, so a later answer replaces an
 * earlier one.
 */
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { confirmDialog, type ConfirmQuestion } from '@/lib/dialogs/confirmDialog'
import { askText } from '@/lib/dialogs/textQuestion'
import type { KitSection } from '../kitSection'
import { LONG_TEXT, Specimen, SpecimenGrid } from '../Specimen'

/**
 * Pairs of button label and question; the label is also the React key. A question may be a bare
 * string or an object, and the fields left out, such as tone in the first entry, fall to
 * confirmDialog.
 */
const QUESTIONS: readonly (readonly [name: string, question: ConfirmQuestion])[] = [
  [
    'Danger',
    {
      title: 'Delete folder "Spring release"?',
      subject: 'Spring release',
      description: 'The 14 clips in it stay in your library.',
      confirmLabel: 'Delete folder',
      icon: 'folder',
    },
  ],
  [
    'Warning',
    {
      title: 'Stop the live stream?',
      description: '312 people are watching. They will see your closing card.',
      badge: 'You are live',
      confirmLabel: 'Stop streaming',
      cancelLabel: 'Stay live',
      tone: 'warning',
      icon: 'stream',
    },
  ],
  [
    'Primary',
    {
      title: 'Start with a ready-made studio?',
      description: 'You can change everything later.',
      badge: 'New here',
      confirmLabel: 'Set it up',
      cancelLabel: 'Not now',
      tone: 'primary',
      icon: 'sparkles',
    },
  ],
  ['Bare text', 'Leave without saving?'],
  ['Far too long', { title: `Delete "${LONG_TEXT}"?`, subject: LONG_TEXT, description: LONG_TEXT }],
]

function Content() {
  const [answer, setAnswer] = useState('—')
  // Turns the result into one of two words, so anything falsy counts as Kept.
  const ask = async (question: ConfirmQuestion) =>
    setAnswer((await confirmDialog(question)) ? 'Confirmed' : 'Kept')
  const askName = async () => {
    const name = await askText({
      title: 'Name this scene',
      description: 'Only you and your co-hosts see it.',
      label: 'Scene name',
      placeholder: 'Opening',
      confirmLabel: 'Save scene',
      maxLength: 80,
      // Returns the complaint to show, or undefined when the text will do: "ab" has 2 characters
      // and is refused, "abc" passes.
      check: (value) => (value.length < 3 ? 'Use at least 3 characters.' : undefined),
    })
    // Only null or undefined, meaning that no name came back, turns into "No name".
    setAnswer(name ?? 'No name')
  }
  return (
    <SpecimenGrid>
      <Specimen name="Are you sure?">
        {QUESTIONS.map(([name, question]) => (
          <Button key={name} variant="outline" onClick={() => void ask(question)}>
            {name}
          </Button>
        ))}
      </Specimen>
      <Specimen name="One line of text">
        <Button variant="outline" onClick={() => void askName()}>
          Ask for a name
        </Button>
      </Specimen>
      <Specimen name="Last answer">
        <output className="text-sm wrap-anywhere">{answer}</output>
      </Specimen>
    </SpecimenGrid>
  )
}

/**
 * Content is written in shorthand here, so renaming the function means spelling this property out.
 */
export const section: KitSection = {
  id: 'questions',
  title: 'Questions',
  about:
    'One call that waits for the answer: confirmDialog before what cannot be undone, askText for a name or a reason.',
  order: 440,
  Content,
}
