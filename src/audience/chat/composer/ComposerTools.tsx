/*
 * Provides the tools around the message field: a button that attaches a file, one that inserts an
 * emoji, and the row that shows the attached file. The two buttons keep no part of the draft
 * themselves. They write to the conversation on screen through the chat's composer and then give
 * the focus back to the field. The row only shows the file it gets, and its remove button is
 * disabled when there is no onRemove.
 */
import { Paperclip, Smile, X } from 'lucide-react'
import { memo, useCallback, useRef, useState, type RefObject } from 'react'
import { CHAT_FILE_TYPES, isChatImage } from '@protocol/room/chatFiles'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { useTranslation } from '@/lib/language/translate'
import { hasCoarsePointer } from '@/lib/look/mediaQueries'
import { FileRow } from '../attachments/MessageAttachment'
import { changeAndFocus } from '../mentions/MentionField'
import { CardAction } from '../messages/CardAction'
import { useChat } from '../panel/useChat'
import { EmojiPicker } from './EmojiPicker'

/**
 * The accept attribute wants endings with a dot, parted by commas, and join without an argument
 * puts the commas: "png" and "pdf" would give ".png,.pdf". A browser's chooser may still let other
 * files through, so attachChatFile checks the picked one again.
 */
const ACCEPTED = [...CHAT_FILE_TYPES.keys()].map((ending) => `.${ending}`).join()

/** Opens the file chooser. */
export const AttachButton = memo(function AttachButton({ disabled }: { disabled: boolean }) {
  const t = useTranslation()
  const { composer } = useChat()
  const chooser = useRef<HTMLInputElement>(null)
  return (
    <>
      <CardAction
        icon={Paperclip}
        label={t('Attach a file')}
        disabled={disabled}
        className="size-8"
        onClick={() => chooser.current?.click()}
      />
      <input
        ref={chooser}
        hidden
        type="file"
        accept={ACCEPTED}
        onChange={({ target }) => {
          // The file has to be taken out before the value is cleared, as clearing also empties the
          // list of files. With no file, attachChatFile returns at once.
          void composer.attachChatFile(target.files?.[0])
          // The same file can then be picked again.
          target.value = ''
          composer.focusWanted.emit()
        }}
      />
    </>
  )
})

/** Puts an emoji where the caret of the field is. */
export const EmojiButton = memo(function EmojiButton({
  field,
}: {
  field: RefObject<HTMLTextAreaElement | null>
}) {
  const t = useTranslation()
  const { composer } = useChat()
  const [isOpen, setIsOpen] = useState(false)
  function insert(emoji: string) {
    // The text is read at the click and not subscribed to, so typing does not draw this button
    // again.
    const { text } = composer.draftOf()
    // Without a field, both ends fall back to the end of the text and the emoji is appended. A
    // selected stretch is replaced.
    const { selectionStart = text.length, selectionEnd = text.length } = field.current ?? {}
    setIsOpen(false)
    const change = () =>
      composer.change({ text: text.slice(0, selectionStart) + emoji + text.slice(selectionEnd) })
    // Caret positions and length both count UTF-16 units, so they add up: in "Hi you" with the
    // caret at 2, 🎉 has length 2 and the caret lands at 4, right behind it.
    changeAndFocus(field.current, change, selectionStart + emoji.length)
  }
  // When the popover closes after an insertion, the field already has the focus, and
  // onCloseAutoFocus keeps it there. Closed in another way, the popover moves the focus as it does
  // by default.
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <CardAction icon={Smile} label={t('Add emoji')} className="size-8" />
      </PopoverTrigger>
      <PopoverContent
        side="top"
        align="end"
        sideOffset={12}
        className="w-80 p-2 pointer-coarse:w-92"
        // A phone's keyboard would cover the emojis.
        onOpenAutoFocus={(event) => hasCoarsePointer() && event.preventDefault()}
        onCloseAutoFocus={(event) => document.activeElement === field.current && event.preventDefault()}
      >
        <EmojiPicker onSelect={insert} />
      </PopoverContent>
    </Popover>
  )
})

/** The file of a draft. */
export function DraftAttachment({ file, onRemove }: { file: File; onRemove?: () => void }) {
  const t = useTranslation()
  // React calls the returned function when the picture goes away or the file changes. Without
  // useCallback, every draw would be a new ref, and would revoke the address and make another. An
  // address that is not revoked keeps its file in memory.
  const showFile = useCallback(
    (picture: HTMLImageElement) => {
      const address = URL.createObjectURL(file)
      picture.src = address
      return () => URL.revokeObjectURL(address)
    },
    [file],
  )
  return (
    <FileRow
      name={file.name}
      size={file.size}
      picture={
        isChatImage(file.name) ? <img ref={showFile} alt="" className="size-9 object-cover" /> : undefined
      }
    >
      <CardAction icon={X} label={t('Remove attachment')} disabled={!onRemove} onClick={onRemove} />
    </FileRow>
  )
}
