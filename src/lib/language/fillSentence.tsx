import { Fragment, type ReactNode } from 'react'

/** A translated sentence with elements in place of its "{placeholders}". */
export const fillSentence = (sentence: string, elements: Readonly<Record<string, ReactNode>>): ReactNode =>
  sentence
    .split(/\{(\w+)\}/)
    .map((piece, index) => <Fragment key={index}>{index % 2 ? elements[piece] : piece}</Fragment>)
