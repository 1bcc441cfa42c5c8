/*
 * Checks that a later class replaces an earlier one that sets the same thing, also for names of
 * the theme.
 */
import { expect, it } from 'vitest'
import { cn } from './classNames'

it.each([
  ['max-w-lg', 'max-w-page'],
  ['shadow-float', 'shadow-none'],
  ['animate-rise', 'animate-none'],
  ['z-50', 'z-251'],
  ['bg-brand-gradient', 'bg-muted'],
])('%s gives way to a later %s', (own, later) => expect(cn(own, later)).toBe(later))

// Both start with "text-", yet neither may push the other out.
it('keeps a size beside a color of text', () =>
  expect(cn('text-xs', 'text-muted-foreground')).toBe('text-xs text-muted-foreground'))
