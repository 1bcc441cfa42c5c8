export interface TextQuestionConfig {
  /** The question, as an English sentence: the dialog translates it. */
  title: string
  description?: string
  /** Label of the field; the title when none is given. */
  label?: string
  placeholder?: string
  initialValue?: string
  confirmLabel?: string
  cancelLabel?: string
  maxLength?: number
  /** Whether an empty answer may be given (default: no). */
  allowEmpty?: boolean
  /** Answers what is wrong with the typed text, as an English sentence, or nothing. */
  check?: (value: string) => string | undefined
}

const waiting: { config: TextQuestionConfig; settle: (answer: string | null) => void }[] = []

/** Asks for one line of text: the trimmed answer, or null when the person gave none. A text is the title. */
export function askText(question: TextQuestionConfig | string): Promise<string | null> {
  const config = typeof question === 'string' ? { title: question } : question
  return new Promise((settle) => waiting.push({ config, settle }))
}
