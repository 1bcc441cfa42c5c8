import { useMemo } from 'react'
import { AIInsightsPanel } from '@/assistant/studio-ai/AIInsightsPanel'
import type { InsightAction } from '@/assistant/studio-ai/chatInsights'
import { previewOnStage } from '@/elements/studio/ElementWorkspace'
import { librarySurfaceOf } from '../../elements/librarySurface'
import { stageElementsOf } from '../../elements/StageElements'
import { libraryOf } from '../../elements/studioLibrary'
import { shareOf } from '../../media/share/StudioShare'
import type { Studio } from '../../state/Studio'
import { useStudio } from '../../state/useStudio'
import { useTalkMessages } from '../chat/talkMessages'

/**
 * Shows the host the library's first element of this kind, which may be another client's offer: they decide whether it
 * goes live. If there is none, its editor opens.
 */
async function carryOut(studio: Studio, action: InsightAction) {
  if (action.type === 'screen_share') {
    const share = shareOf(studio)
    if (!share.state.get().own) await share.toggleStudioScreenShare()
    return
  }
  const kind = action.type === 'lead_capture' ? action.type : action.elementType
  const { store } = libraryOf(studio)
  await store.loaded()
  const element = store.get().elements.find(({ type }) => type === kind)
  if (element) await previewOnStage(stageElementsOf(studio), element)
  else librarySurfaceOf(studio).dialog.set({ name: 'edit', element: { type: kind }, autoLaunch: true })
}

/** The insights of the chat, once something stands in it. */
export function ChatInsights() {
  const studio = useStudio()
  const all = useTalkMessages()
  const messages = useMemo(() => all.filter(({ isDeleted, isOxa }) => !isDeleted && !isOxa), [all])
  if (messages.length === 0) return null
  return <AIInsightsPanel messages={messages} onSuggestionClick={(action) => void carryOut(studio, action)} />
}
