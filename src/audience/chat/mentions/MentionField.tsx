/*
 * Lets people be mentioned from a textarea whose text belongs to its parent. Each change looks for
 * a name being typed at the caret, and the people who fit it are offered in a list. Keys or the
 * list choose one, and the typed part is then replaced by the mention, or cut out for a private
 * chat. While nobody is offered, Enter sends and Escape goes to the parent.
 */
import { useId, useState, type ComponentProps, type KeyboardEvent, type RefObject } from 'react'
import { flushSync } from 'react-dom'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import type { MentionCandidate } from '../../directory/mentionCandidates'
import { useChat } from '../panel/useChat'
import { MentionPicker } from './MentionPicker'
import { filterByName, readMentionQuery, type Mentioned, type MentionQuery } from './mentions'

/**
 * People beyond this number come up only when more of the name is typed.
 */
const MAX_OFFERED = 30
/** The room cuts what is longer. */
const LONGEST_MESSAGE = 10_000

interface MentionFieldProps extends Omit<ComponentProps<'textarea'>, 'onChange' | 'onSubmit' | 'ref'> {
  ref: RefObject<HTMLTextAreaElement | null>
  value: string
  /** `picked`: the change is the mention of this person. */
  onChange: (text: string, picked?: Mentioned) => void
  onSubmit: () => void
  /**
   * Called only while nobody is offered, since Escape closes an open list first.
   */
  onEscape?: () => void
  /** Gets the text without the name that was being typed. */
  onStartDm?: (person: Mentioned, text: string) => void
}

/** Changes a field's text through its owner, and leaves the caret at a place in the new text. */
export function changeAndFocus(field: HTMLTextAreaElement | null, change: () => void, caret: number): void {
  // The new text must be in the field before the caret is placed. Left to a later draw, the caret
  // would be set in the old text and then moved by the new value.
  flushSync(change)
  field?.focus({ preventScroll: true })
  field?.setSelectionRange(caret, caret)
}

/** A growing text field that offers people after an "@". Its list opens above the nearest positioned box. */
export function MentionField({
  ref,
  value,
  onChange,
  onSubmit,
  onEscape,
  onStartDm,
  className,
  ...props
}: MentionFieldProps) {
  const listId = useId()
  // Null while no name is being typed. It is also cleared when the caret leaves the query's end or
  // the field loses the focus.
  const [query, setQuery] = useState<MentionQuery | null>(null)
  const [highlight, setHighlight] = useState(0)
  const offered = useLive(useChat().people, ({ candidates }) =>
    query ? filterByName(candidates, query.words).slice(0, MAX_OFFERED) : [],
  )
  // The list can shrink without a key press, as when people leave: with the highlight at 4 and
  // three people left, the first one becomes active.
  const activeIndex = highlight < offered.length ? highlight : 0
  const active = offered[activeIndex]

  // Call it only while there is a query: without one, both slices give the whole text and it would
  // be doubled.
  const replaceQuery = (words: string) => value.slice(0, query?.start) + words + value.slice(query?.end)
  function insertMention({ id, name }: MentionCandidate) {
    const words = `@${name} `
    setQuery(null)
    changeAndFocus(
      ref.current,
      () => onChange(replaceQuery(words), { id, name }),
      (query?.start ?? 0) + words.length,
    )
  }
  function startPrivateChat(person: MentionCandidate) {
    setQuery(null)
    onStartDm?.(person, replaceQuery(''))
  }

  // Undefined leaves the key to the browser, so Shift+Enter starts a new line when nobody is
  // offered.
  function actionOfKey({ key, shiftKey }: KeyboardEvent): (() => void) | undefined {
    if (!active) {
      if (key === 'Escape') return onEscape
      return key === 'Enter' && !shiftKey ? onSubmit : undefined
    }
    if (key === 'ArrowDown') return () => setHighlight((activeIndex + 1) % offered.length)
    // From the first person it goes round to the last: with three offered, index 0 counts as 3 and
    // gives 2.
    if (key === 'ArrowUp') return () => setHighlight((activeIndex || offered.length) - 1)
    if (key === 'Escape') return () => setQuery(null)
    if (key !== 'Enter' && key !== 'Tab') return undefined
    // With Shift, Enter or Tab opens a private chat instead, if the parent supports it.
    return () => (shiftKey && onStartDm ? startPrivateChat(active) : insertMention(active))
  }
  function handleComposerKeyDown(event: KeyboardEvent) {
    // While a word is being composed, as in Japanese, Enter chooses its spelling.
    const action = event.nativeEvent.isComposing ? undefined : actionOfKey(event)
    if (action) event.preventDefault()
    action?.()
  }

  return (
    <>
      <MentionPicker
        id={listId}
        participants={offered}
        activeIndex={activeIndex}
        onPick={insertMention}
        onStartDm={onStartDm && startPrivateChat}
      />
      <textarea
        {...props}
        ref={ref}
        rows={1}
        value={value}
        maxLength={LONGEST_MESSAGE}
        enterKeyHint="send"
        aria-autocomplete="list"
        aria-controls={active && listId}
        aria-activedescendant={active && `${listId}-${activeIndex}`}
        className={cn(
          'field-sizing-content block max-h-36 w-full min-w-0 resize-none text-sm outline-none placeholder:text-muted-foreground pointer-coarse:text-base',
          className,
        )}
        onChange={({ target }) => {
          // The query is read from the field's new text, because value still holds the old one
          // until the parent draws again.
          setQuery(readMentionQuery(target.value, target.selectionStart))
          setHighlight(0)
          onChange(target.value)
        }}
        onSelect={({ currentTarget }) => currentTarget.selectionStart !== query?.end && setQuery(null)}
        onKeyDown={handleComposerKeyDown}
        onBlur={() => setQuery(null)}
      />
    </>
  )
}
