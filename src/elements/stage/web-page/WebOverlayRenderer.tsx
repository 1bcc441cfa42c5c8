/*
 * Turns an overlay element into a backdrop, a positioned frame and its labels. The element's data
 * is normalized first, and the resulting address decides between a PageFrame and a placeholder.
 * PageFrame keeps its page object for as long as it is mounted, so its key holds all that calls
 * for a new one: mode, address and whether the page can be checked. The view decides who can press
 * what: the root ignores the pointer, and the parts that need it turn it on again.
 */
import { ExternalLink, Globe, X } from 'lucide-react'
import type { ElementRendererProps, StageView } from '@/elements/layer/ElementStage'
import { normalizeWebOverlayConfig, type WebOverlayPayload } from '@/elements/records/webOverlay'
import { useTranslation } from '@/lib/language/translate'
import { normalizePublicHttpsUrl } from '@/lib/links/publicHttpsUrl'
import { cn } from '@/lib/look/classNames'
import { getAuthToken } from '@/lib/session/tokenStore'
import { TILE_SELECTOR } from '@/stage/chrome'
import { StageFrameLayer } from '@/stage/geometry/StageFrameLayer'
import { PageFrame } from './PageFrame'
import { CHIP, PagePlaceholder } from './pageNotices'
import { webOverlayFrameStyle } from './webOverlayFrameStyle'

/** A static page takes nobody's input. An interactive one takes the host's, and the audience's if they may. */
function isWebOverlayInteractive({ mode, behavior }: WebOverlayPayload, view: StageView, inPreview: boolean) {
  // These two come first because no permission outweighs them: a static page stays inert even for
  // the host, and a recorder has nobody to press anything.
  if (mode === 'static' || view === 'recorder') return false
  // A preview goes by the caller's flag alone and ignores allow_interaction. On stage the host
  // needs no permission, while an attendee with allow_interaction off gets false.
  return view === 'preview' ? inPreview : view === 'host' || behavior.allow_interaction
}

/**
 * The live views get a link that shows only the host name, with the full address as its title;
 * other views get the address as plain text. The address must be empty or absolute, since new URL
 * would throw during rendering otherwise.
 */
function Header({ config, url, isLive }: { config: WebOverlayPayload; url: string; isLive: boolean }) {
  const t = useTranslation()
  return (
    <div className={cn(CHIP, 'top-2 left-2 z-10 max-w-[calc(100%-4.5rem)]')}>
      <Globe aria-hidden className="size-3.5 shrink-0 text-brand-green" />
      {config.mode === 'interactive' ? t('Interactive') : t('Static')}
      {url && isLive && (
        <a
          href={url}
          title={url}
          target="_blank"
          rel="noopener noreferrer"
          className="pointer-events-auto flex min-w-0 items-center gap-1 text-white/70 hover:text-white"
        >
          <span className="truncate">{new URL(url).host}</span>
          <span className="sr-only"> ({t('Open in new tab')})</span>
          <ExternalLink aria-hidden className="size-3 shrink-0" />
        </a>
      )}
      {url && !isLive && <span className="truncate text-white/70 max-sm:hidden">{url}</span>}
    </div>
  )
}

/** A web page in a frame over the stage. */
export default function WebOverlayRenderer({
  element,
  stage,
  onClose,
  allowInteractionInPreview = true,
}: ElementRendererProps & { allowInteractionInPreview?: boolean }) {
  const t = useTranslation()
  const config = normalizeWebOverlayConfig(element)
  // From here on only the normalized address is used, for the frame, the link and the key. A falsy
  // result means that there is no page to load, so the placeholder is drawn and the header leaves
  // out the address.
  const url = normalizePublicHttpsUrl(config.url)
  const { view } = stage
  // Who puts a page on stage sees it before the room has given its token: without an account, only that lets it be checked.
  const canBeChecked = !!getAuthToken() || !!element.data._webProxyToken
  // Previews and recorders do not count as live: they get no link in the header, and their frame
  // is not tied to the stage's tile.
  const isLive = view === 'host' || view === 'attendee'
  // A strength of 50 becomes 0.5, which gives a half-opaque black and a blur of 4 pixels. At 0 the
  // backdrop is not rendered at all.
  const dimming = config.styling.backdrop_enabled ? config.styling.backdrop_strength / 100 : 0
  return (
    <div
      data-view={view}
      className="dark pointer-events-none absolute inset-0 overflow-hidden text-foreground"
    >
      {dimming > 0 && (
        <div
          className="absolute inset-0"
          style={{
            background: `rgb(0 0 0 / ${dimming})`,
            backdropFilter: `blur(${Math.round(8 * dimming)}px)`,
          }}
        />
      )}
      <StageFrameLayer
        scope="[data-element-layer]"
        selector={isLive && config.position !== 'fullscreen' ? TILE_SELECTOR : undefined}
      >
        <div className="absolute" style={webOverlayFrameStyle(config)}>
          {url ? (
            <PageFrame
              key={`${config.mode} ${url} ${canBeChecked}`}
              {...{ element, stage, url, config }}
              isInteractive={isWebOverlayInteractive(config, view, allowInteractionInPreview)}
            />
          ) : (
            <PagePlaceholder name={config.name} />
          )}
          {config.behavior.show_header && <Header config={config} url={url} isLive={isLive} />}
          {view === 'host' && onClose && (
            <button
              type="button"
              aria-label={t('Close web overlay')}
              className={cn(CHIP, 'pointer-events-auto top-2 right-2 z-10 p-2 hover:bg-black')}
              onClick={onClose}
            >
              <X aria-hidden className="size-4" />
            </button>
          )}
        </div>
      </StageFrameLayer>
      {view === 'preview' && url && (
        <div className={cn(CHIP, 'bottom-2 left-1/2 -translate-x-1/2')}>{t('Live embed preview')}</div>
      )}
    </div>
  )
}
