import { text } from '@/lib/language/text'
import { mentionsStillIn, type Mentioned } from '../mentions/mentions'

/** What is written in one conversation and not sent. */
export interface ChatDraft {
  text: string
  mentions: readonly Mentioned[]
  attachmentFile: File | null
  /** The id of the message that it answers. */
  replyingTo: string | null
  recipientName: string
  /** A send of this draft is under way. */
  isUploading: boolean
}

export const EMPTY_DRAFT: ChatDraft = Object.freeze({
  text: '',
  mentions: [],
  attachmentFile: null,
  replyingTo: null,
  recipientName: '',
  isUploading: false,
})

/** Whether a draft holds anything to send. */
export const hasContent = (draft: ChatDraft): boolean =>
  draft.text.trim() !== '' || draft.attachmentFile !== null

/** A draft without what was just sent of it: what was typed or chosen meanwhile stays. */
export function withoutSent(draft: ChatDraft, sent: ChatDraft): Partial<ChatDraft> {
  const rest = draft.text.startsWith(sent.text) ? draft.text.slice(sent.text.length) : draft.text
  return {
    text: rest,
    mentions: mentionsStillIn(rest, draft.mentions),
    // No other file can be attached while a draft is being sent.
    attachmentFile: null,
    replyingTo: draft.replyingTo === sent.replyingTo ? null : draft.replyingTo,
  }
}

/** Why a draft cannot move into another conversation, as a sentence to translate; null when it can. */
export function refusalToMove(
  from: ChatDraft,
  to: ChatDraft,
  { isPrivate }: { isPrivate: boolean },
): string | null {
  const wait = text('Please wait for your message to finish sending.')
  if (from.isUploading) return wait
  if (from === to && from !== EMPTY_DRAFT) return null
  if (isPrivate && from.replyingTo)
    return text('Cancel this private reply before switching recipients. Your draft is saved.')
  if (to.isUploading) return wait
  const collides = (from.attachmentFile && to.attachmentFile) || (from.replyingTo && to.replyingTo)
  return collides
    ? text('Finish the attachment or reply in that conversation first. Your drafts are saved.')
    : null
}

/** One draft added to another. */
export function joinDrafts(to: ChatDraft, from: ChatDraft): ChatDraft {
  return {
    ...to,
    text: [to.text, from.text].filter(Boolean).join(' '),
    mentions: [...to.mentions, ...mentionsStillIn(from.text, from.mentions)],
    attachmentFile: from.attachmentFile ?? to.attachmentFile,
    replyingTo: from.replyingTo ?? to.replyingTo,
  }
}
