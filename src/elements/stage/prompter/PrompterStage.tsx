import { PanelTop, PictureInPicture2, ScrollText, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useTranslation } from '@/lib/language/translate'
import type { ElementRendererProps } from '../../layer/ElementStage'
import { createPrompterDraft, type PrompterPayload } from '../../records/prompter'
import { BarButton } from '../playback/barControls'
import { PrompterControls } from './PrompterControls'
import { PrompterScript } from './PrompterScript'
import { Prompting } from './Prompting'
import { useWindowDrag } from './useWindowDrag'
import './prompter.css'

function PrompterWindow({ prompter, onClose }: { prompter: PrompterPayload; onClose?: () => void }) {
  const t = useTranslation()
  const { name, settings } = prompter
  const [prompting] = useState(() => new Prompting(settings))
  const [isFloating, setFloating] = useState(settings.windowMode === 'floating')
  const scrollRef = useRef<HTMLDivElement>(null)
  const dragging = useWindowDrag()
  useEffect(() => prompting.pause, [prompting])
  const rewind = () => {
    prompting.pause()
    scrollRef.current?.scrollTo({ top: 0 })
  }
  return (
    <section
      aria-label={t('Teleprompter')}
      className="prompter dark"
      data-floating={isFloating || undefined}
      style={{
        background: `color-mix(in srgb, ${settings.backgroundColor} ${settings.backgroundOpacity}%, transparent)`,
      }}
    >
      <header {...(isFloating && dragging)}>
        <ScrollText aria-hidden className="size-4 shrink-0 text-teal-400" />
        <h2 className="truncate text-sm font-semibold">{name || t('Teleprompter')}</h2>
        <span className="mr-auto shrink-0 rounded-full bg-white/10 px-2 py-0.5 text-xs text-white/70">
          {t('Hosts only')}
        </span>
        <BarButton
          icon={isFloating ? PanelTop : PictureInPicture2}
          title={isFloating ? t('Dock under the camera') : t('Let the window float')}
          onClick={() => setFloating(!isFloating)}
        />
        {onClose && <BarButton icon={X} title={t('Close the teleprompter')} onClick={onClose} />}
      </header>
      <PrompterScript prompter={prompter} prompting={prompting} scrollRef={scrollRef} />
      <PrompterControls prompting={prompting} targetWpm={settings.targetWpm} onRewind={rewind} />
    </section>
  )
}

/** The teleprompter: a window over the whole page of those who run the room, or over the box of a preview. */
export default function PrompterStage({ element, stage, onClose }: ElementRendererProps) {
  const prompter = createPrompterDraft({ name: element.name, ...element.data })
  const { scrollSpeed, countdownSeconds, windowMode, voiceLanguage, voiceFollowSensitivity } =
    prompter.settings
  // The window begins anew when a setting of its run is edited; a corrected script keeps its place.
  const runKey = [scrollSpeed, countdownSeconds, windowMode, voiceLanguage, voiceFollowSensitivity].join()
  const shown = <PrompterWindow key={runKey} prompter={prompter} onClose={onClose} />
  if (stage.view === 'preview') return <div className="pointer-events-none absolute inset-3">{shown}</div>
  return createPortal(
    <div className="prompter-page pointer-events-none fixed inset-x-2 top-16 bottom-2 z-45">{shown}</div>,
    document.body,
  )
}
