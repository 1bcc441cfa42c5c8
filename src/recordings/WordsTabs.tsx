/*
 * Draws a card with three tabs: transcript, summary and chat. WordsTabs hands its props down to
 * the panels, and the chat messages go to the transcript as well as to their own tab. The playing
 * position is read only in FollowingTranscript, so the card and the other tabs need not draw again
 * with it. A failed read of the summary or the chat replaces just that panel.
 */
import { FileText, MessageSquare, Sparkles } from 'lucide-react'
import type { AnyRecord } from '@protocol/fields'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Card } from '@/components/ui/Card'
import { ReadFailure, type ReadFailureProps } from '@/components/ui/ReadFailure'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { MediaCore } from './player/MediaCore'
import { RecordingSummaryPanel, type RecordingSummaryPanelProps } from './summary/RecordingSummaryPanel'
import { ChatTranscriptList } from './transcript/ChatTranscriptList'
import { TranscriptPanel, type TranscriptPanelProps } from './transcript/TranscriptPanel'

/**
 * Each panel scrolls by itself. Without min-h-0 a flex child would not shrink below its content,
 * and a long transcript would outgrow the card.
 */
const PANEL_CLASSES = 'mt-0 min-h-0 flex-1 overflow-y-auto'

/** Only this draws again as the video plays. */
function FollowingTranscript({ core, ...panel }: TranscriptPanelProps & { core: MediaCore }) {
  // While the player has no video, the time is -1 instead of a real position, and no seek handler
  // is passed. These values come after the spread, so they win over the same props in panel.
  const { position, seekVersion, duration, video } = useLive(core.state)
  return (
    <TranscriptPanel
      {...panel}
      currentTime={video ? position : -1}
      seekVersion={seekVersion}
      videoDuration={duration}
      onSeek={video ? core.seek : undefined}
    />
  )
}

/**
 * The message is left out because each panel words its own.
 */
type FailedRead = Omit<ReadFailureProps, 'message'>

export interface WordsTabsProps {
  /** The core of the player that the transcript follows. */
  core: MediaCore
  /**
   * Its chatMessages and allowExport are overridden by the chat and allowExport given here, even
   * when allowExport is undefined.
   */
  transcript: TranscriptPanelProps
  summary: RecordingSummaryPanelProps
  chat: readonly AnyRecord[]
  isChatLoading?: boolean
  /** What could not be read, and how to try again. */
  failedReads?: { summary?: FailedRead; chat?: FailedRead }
  allowExport?: boolean
  /** Gives the card its height. */
  className: string
}

type ChatPanelProps = Pick<WordsTabsProps, 'chat' | 'isChatLoading' | 'failedReads' | 'allowExport'>

function ChatPanel({ chat, isChatLoading, failedReads, allowExport }: ChatPanelProps) {
  const t = useTranslation()
  // Failure is asked first, so an error shows even if isChatLoading is still set, and a failed
  // read is not mistaken for an empty chat.
  if (failedReads?.chat)
    return (
      <div className="p-3">
        <ReadFailure {...failedReads.chat} message={t('Could not load the chat.')} />
      </div>
    )
  if (isChatLoading) return <LoaderScene variant="compact" label={t('Loading chat...')} />
  return <ChatTranscriptList messages={chat} allowExport={allowExport} />
}

/** Transcript, summary and chat of a recording, beside its player. */
export function WordsTabs(props: WordsTabsProps) {
  const { core, transcript, summary, chat, isChatLoading, failedReads, allowExport, className } = props
  const t = useTranslation()
  return (
    <Card className={className}>
      <Tabs defaultValue="transcript" className="flex h-full flex-col">
        <TabsList className="mx-3 mt-3 flex shrink-0 *:flex-1">
          <TabsTrigger value="transcript">
            <FileText aria-hidden />
            {t('Transcript')}
          </TabsTrigger>
          <TabsTrigger value="summary">
            <Sparkles aria-hidden />
            {t('Summary')}
          </TabsTrigger>
          <TabsTrigger value="chat">
            <MessageSquare aria-hidden />
            {t('Chat')}
          </TabsTrigger>
        </TabsList>
        <TabsContent value="transcript" className={PANEL_CLASSES}>
          <FollowingTranscript {...transcript} core={core} chatMessages={chat} allowExport={allowExport} />
        </TabsContent>
        <TabsContent value="summary" className={PANEL_CLASSES}>
          {failedReads?.summary ? (
            <div className="p-3">
              <ReadFailure {...failedReads.summary} message={t('Could not load the summary.')} />
            </div>
          ) : (
            <RecordingSummaryPanel
              {...summary}
              hasTranscript={Boolean(transcript.segments?.length)}
              allowExport={allowExport}
            />
          )}
        </TabsContent>
        <TabsContent value="chat" className={PANEL_CLASSES}>
          <ChatPanel {...{ chat, isChatLoading, failedReads, allowExport }} />
        </TabsContent>
      </Tabs>
    </Card>
  )
}
