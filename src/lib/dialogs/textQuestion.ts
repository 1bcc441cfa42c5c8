import { createQuestionQueue } from './questionQueue'

export interface TextQuestionConfig {
  /** The question, as an English sentence: the dialog translates it, and the texts below it too. */
  title: string
  description?: string
  /** Label of the field; without one the title names it. */
  label?: string
  placeholder?: string
  initialValue?: string
  confirmLabel?: string
  cancelLabel?: string
  maxLength?: number
  /** Whether the answer may be empty (default: no). */
  allowEmpty?: boolean
  /** Returns what is wrong with the text, as an English sentence, or nothing. */
  check?: (value: string) => string | undefined
}

/** What waits for words; the `TextQuestionHost` shows it. */
export const textQuestionQueue = createQuestionQueue<TextQuestionConfig, string | null>('stq')

/**
 * Asks for one line of text: the trimmed answer, or null when the person gave none. A text is the title.
 * The browser's own prompt does nothing in the desktop shell.
 */
export function askText(question: TextQuestionConfig | string): Promise<string | null> {
  const config = typeof question === 'string' ? { title: question } : question
  return textQuestionQueue.ask(config, [config.title, config.label, config.initialValue].join('|'))
}
