/*
 * Draws the popup list of people for a half-typed "@" name, as a listbox that a text field
 * elsewhere controls. The parent supplies the people, the highlighted index and the callbacks; the
 * component itself keeps only a ref to the list, for scrolling. A click on a row goes to onPick
 * and one on its DM button to onStartDm. Mouse-downs are cancelled, because their default action
 * would take the focus from the field, and no keys are handled here.
 */
import { useEffect, useRef } from 'react'
import { OxaAvatar } from '@/assistant/face/OxaOrb'
import { useTranslation } from '@/lib/language/translate'
import { CommentAvatar } from '@/stage/overlays/CommentAvatar'
import type { MentionCandidate } from '../../directory/mentionCandidates'

interface MentionPickerProps {
  /** The list's id; its rows have it with their index. */
  id: string
  /**
   * Shown in the given order, which activeIndex counts in as well. An empty list draws nothing.
   */
  participants: readonly MentionCandidate[]
  /**
   * Zero-based row that is marked as selected and kept in view. An index without a row selects
   * nothing and scrolls nothing.
   */
  activeIndex?: number
  onPick: (person: MentionCandidate) => void
  /**
   * Without it the rows have no DM button, and the hint at the bottom leaves the DM part out.
   */
  onStartDm?: (person: MentionCandidate) => void
}

/** The people who fit what is typed after an "@", above the field that it serves. The field keeps the focus. */
export function MentionPicker({ id, participants, activeIndex = 0, onPick, onStartDm }: MentionPickerProps) {
  const t = useTranslation()
  const list = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // The rows are the direct children of the list, so a child's position is its index. The
    // optional chaining covers an undrawn list and an index without a row. With 'nearest' a row
    // that is already in view does not move.
    list.current?.children[activeIndex]?.scrollIntoView({ block: 'nearest' })
  }, [activeIndex])
  // This has to stay below the hooks, which React needs in the same order on every render.
  if (participants.length === 0) return null
  return (
    <div
      role="presentation"
      className="absolute inset-x-0 bottom-full z-20 mb-2 overflow-hidden rounded-xl border bg-popover shadow-float motion-safe:animate-fade-in"
      onMouseDown={(event) => event.preventDefault()}
    >
      <p className="px-3 pt-2.5 pb-1 text-xs font-medium text-muted-foreground">
        {t('Mention a participant')}
      </p>
      <div
        ref={list}
        id={id}
        role="listbox"
        aria-label={t('Mention a participant')}
        className="max-h-52 overflow-y-auto p-1"
      >
        {participants.map((person, index) => (
          // oxlint-disable-next-line jsx-a11y/click-events-have-key-events -- the field that keeps the focus has the keys
          <div
            key={person.id}
            id={`${id}-${index}`}
            role="option"
            tabIndex={-1}
            aria-selected={index === activeIndex}
            className="flex h-9 cursor-pointer items-center gap-2 rounded-lg px-2 text-sm hover:bg-accent/60 aria-selected:bg-accent pointer-coarse:h-11"
            onClick={() => onPick(person)}
          >
            {person.isAgent ? (
              <OxaAvatar size={24} />
            ) : (
              <CommentAvatar
                msg={{ user: person.name, avatar: person.avatar }}
                className="size-6"
                textClassName="text-[10px]"
              />
            )}
            <span className="mr-auto truncate">{person.name}</span>
            {person.isAgent && (
              <span className="shrink-0 text-xs text-muted-foreground">{t('AI teammate')}</span>
            )}
            {onStartDm && (
              <button
                type="button"
                tabIndex={-1}
                title={t('Message {name} privately', { name: person.name })}
                className="shrink-0 rounded-md border px-2 py-0.5 text-xs font-medium text-muted-foreground hover:text-foreground pointer-coarse:px-3 pointer-coarse:py-2"
                onClick={(event) => {
                  // The button lies inside the row: without this the click would bubble up and
                  // pick the person as a mention too.
                  event.stopPropagation()
                  onStartDm(person)
                }}
              >
                {t('DM')}
              </button>
            )}
          </div>
        ))}
      </div>
      <p className="border-t px-3 py-2 text-[11px] text-muted-foreground pointer-coarse:hidden">
        {onStartDm
          ? t('Enter to mention · click DM for a private message · Esc to close')
          : t('Enter to mention · Esc to close')}
      </p>
    </div>
  )
}
