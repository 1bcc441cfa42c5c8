import { FileText, type LucideIcon, Scissors, Sparkles } from 'lucide-react'
import type { ComponentType } from 'react'
import { text } from '@/lib/language/text'
import { lazyPage } from '@/lib/lazy/lazyPage'
import type { Recording } from './record/recording'

/**
 * The props of a clip tool's dialog, which is mounted only while it is open. Only the user's own
 * recordings have these tools, once they are ready.
 */
export interface ClipToolProps {
  recording: Recording
  onClose: () => void
}

export interface ClipTool {
  /** An English sentence; the menu translates it. */
  label: string
  icon: LucideIcon
  /** Made with `lazyPage`. */
  Dialog: ComponentType<ClipToolProps>
}

const lazyTool = (name: 'ManualClipTool' | 'GeneratorClipTool' | 'TranscriptClipTool') =>
  lazyPage<ClipToolProps>(async () => ({ default: (await import('./clips/clipTools'))[name] }))

/** The entries of "Create Clip", in the library and on a recording's page. */
export const CLIP_TOOLS: readonly ClipTool[] = [
  { label: text('Manual Clip Editor'), icon: Scissors, Dialog: lazyTool('ManualClipTool') },
  { label: text('AI Clip Generator'), icon: Sparkles, Dialog: lazyTool('GeneratorClipTool') },
  { label: text('From Transcript'), icon: FileText, Dialog: lazyTool('TranscriptClipTool') },
]

/** What stands under the player of a recording's page, such as the assistant's recap. */
export const DETAIL_CARDS: readonly ComponentType<{ recording: Recording }>[] = [
  lazyPage<{ recording: Recording }>(async () => ({
    default: (await import('@/assistant/notes/recap/OxaRecapCard')).OxaRecapCard,
  })),
]
