import type { CSSProperties } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { headlineTokens } from './greeting'

/** The greeting. It types itself in CSS, so no character costs a render; another text starts anew. */
export function Headline({ name }: { name: string }) {
  const tokens = headlineTokens(useTranslation(), name)
  const whole = tokens.flatMap(({ characters }) => characters).join('')
  return (
    <h2 key={whole} aria-label={whole} className="home-headline">
      {tokens.map(({ tone, characters, start }) => (
        <span key={start} aria-hidden data-tone={tone}>
          {characters.map((character, index) => (
            <span key={start + index} style={{ '--place': start + index } as CSSProperties}>
              {character}
            </span>
          ))}
        </span>
      ))}
    </h2>
  )
}
