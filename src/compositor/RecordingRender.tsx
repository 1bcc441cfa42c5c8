import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { AccountLocaleProvider } from '@/lib/language/AccountLocaleProvider'
import { useLive } from '@/lib/live/useLive'
import { RecorderControl } from './control/RecorderControl'
import { restoreChance } from './control/seedChance'
import { watchFrameLoads } from './control/settle'
import { RENDER_HEIGHT, RENDER_WIDTH } from './stage/recordedLayout'
import { RecordingScene } from './stage/RecordingScene'
import { RecordingStage } from './stage/RecordingStage'
import './recordingRender.css'

/** The page has no session, and what it shows is past: no query ever runs. */
const idleQueries = new QueryClient({ defaultOptions: { queries: { enabled: false, retry: false } } })

/** The compositor: it draws a recorded timeline, one moment at a time, for the renderer that drives `window.__rr`. */
export default function RecordingRender() {
  const [scene] = useState(() => new RecordingScene())
  const locale = useLive(scene.state, (state) => state.locale)
  useEffect(() => {
    const life = new AbortController()
    watchFrameLoads(life.signal)
    Object.assign(window, { __rr: new RecorderControl(scene) })
    return () => {
      life.abort()
      restoreChance()
      Reflect.deleteProperty(window, '__rr')
    }
  }, [scene])
  return (
    <QueryClientProvider client={idleQueries}>
      <AccountLocaleProvider accountLocale={locale}>
        <div
          data-recording-render=""
          className="pointer-events-none relative overflow-hidden text-foreground"
          style={{ width: RENDER_WIDTH, height: RENDER_HEIGHT }}
        >
          <RecordingStage scene={scene} />
        </div>
      </AccountLocaleProvider>
    </QueryClientProvider>
  )
}
