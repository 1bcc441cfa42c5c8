import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { textOf } from '@protocol/fields'
import type { ElementRendererProps } from '@/elements/layer/ElementStage'
import type { WebOverlayPayload } from '@/elements/records/webOverlay'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { getAuthToken } from '@/lib/session/tokenStore'
import { isProxyTokenStale } from './check/proxyAccess'
import { EmbeddedPage } from './EmbeddedPage'
import { keepFocus } from './keepFocus'
import { FailurePanel, LoadingNotice, SlowNotice } from './pageNotices'

/** A proxied page comes from the API's origin, which may be ours: it must never get same-origin rights. */
const PROXIED_SANDBOX =
  'allow-forms allow-popups allow-popups-to-escape-sandbox allow-presentation allow-scripts'
const DIRECT_SANDBOX = `${PROXIED_SANDBOX} allow-same-origin`
/** Not the clipboard: the page could replace what somebody has copied, such as an account number, without a press. */
const PAGE_FEATURES = 'accelerometer; autoplay; encrypted-media; gyroscope; picture-in-picture'

interface PageFrameProps extends Pick<ElementRendererProps, 'element' | 'stage'> {
  url: string
  config: WebOverlayPayload
  isInteractive: boolean
}

function useEmbeddedPage({ element, stage, url, config }: PageFrameProps): EmbeddedPage {
  const isPreview = stage.view === 'preview'
  const shared = textOf(element.data._webProxyToken) || null
  const renew = stage.actions.renewWebOverlayToken
  const [page] = useState(() => {
    const canRenew = !!shared && !!renew
    const mayAskServer = () => canRenew || !!getAuthToken() || !isProxyTokenStale(shared)
    return new EmbeddedPage({ url, mode: config.mode, isPreview, mayAskServer })
  })
  const askRoom = useEffectEvent(() => renew?.(element.id, url))
  useEffect(() => page.roomToken.hold(shared, () => askRoom()), [page, shared])
  useEffect(() => {
    page.open()
    return () => page.close()
  }, [page])

  // Whole seconds: a page that reloads all the time would stop everybody's own.
  const refreshMs = isPreview ? 0 : Math.ceil(config.behavior.refresh_seconds) * 1000
  useEffect(() => {
    if (refreshMs <= 0) return undefined
    const refreshing = setInterval(page.reload, refreshMs)
    return () => clearInterval(refreshing)
  }, [page, refreshMs])
  return page
}

/** The frame of one web page, with its notices. Give it a new key for another page. */
export function PageFrame(props: PageFrameProps) {
  const t = useTranslation()
  const { stage, url, config, isInteractive } = props
  const page = useEmbeddedPage(props)
  const state = useLive(page.state)
  const { check, frame, load } = state
  const iframe = useRef<HTMLIFrameElement>(null)

  useEffect(() => {
    if (!frame?.isProxied) return undefined
    // The proxied page has no origin, so its messages are recognized by their window.
    const hear = ({ source, origin, data }: MessageEvent) => {
      if (source && source === iframe.current?.contentWindow && origin === 'null') page.hear(data)
    }
    window.addEventListener('message', hear)
    return () => window.removeEventListener('message', hear)
  }, [page, frame?.isProxied])

  useEffect(() => {
    const framing = new AbortController()
    if (iframe.current) keepFocus(iframe.current, framing.signal)
    return () => framing.abort()
  }, [frame?.key])

  const isPreview = stage.view === 'preview'
  const hasFailed = !!check?.error || load.at === 'failed' || (isPreview && load.at === 'slow')
  const isBlocked = hasFailed || (isPreview && load.at === 'loading')
  const tellsHost = stage.view === 'host' && !state.isAutomatic
  return (
    <>
      {frame && !check?.error && load.at !== 'failed' && (
        <iframe
          key={frame.key}
          ref={iframe}
          src={frame.source}
          title={config.name || t('Web overlay')}
          allow={PAGE_FEATURES}
          sandbox={frame.isProxied ? PROXIED_SANDBOX : DIRECT_SANDBOX}
          scrolling={config.behavior.allow_scroll ? 'auto' : 'no'}
          // A proxied page comes from our origin. Otherwise it could read this page's address,
          // which contains tokens.
          referrerPolicy="strict-origin"
          inert={isBlocked || !isInteractive}
          className={cn(
            'size-full border-0 scheme-normal',
            isInteractive && !isBlocked && 'pointer-events-auto',
          )}
          onLoad={page.loaded}
          onError={page.fail}
        />
      )}
      {hasFailed && <FailurePanel url={url} state={state} onRetry={page.open} />}
      {!hasFailed && load.at === 'loading' && (isPreview || tellsHost) && (
        <LoadingNotice isPreview={isPreview} />
      )}
      {!hasFailed && load.at === 'slow' && !load.isDismissed && tellsHost && <SlowNotice page={page} />}
    </>
  )
}
