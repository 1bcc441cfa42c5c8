/*
 * Draws what the stage shows around a shared screen: a cover while its picture is loading, a card
 * for the sharer in place of their own screen, and the button that hides the preview again.
 * Nothing here keeps state. The two preview buttons report a click to the parent, which decides
 * what is shown next and tells the new button through takesFocus whether to take the keyboard
 * focus.
 */
import { AppWindow, Eye, EyeOff, Monitor } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'

/** Covers a shared screen whose picture has not arrived. */
export function ShareLoadingPlaceholder({ ownerName }: { ownerName?: string | null }) {
  const t = useTranslation()
  return (
    <div className="hv-cover">
      <div data-tile-identity-mark="" data-tile-loading="true" className="hv-identity-mark hv-share-mark">
        <Monitor aria-hidden className="size-1/2" />
      </div>
      <p data-share-loading-label="" className="hv-stage-pill max-w-[90%]">
        <span className="truncate">
          {ownerName ? t("Loading {name}'s screen", { name: ownerName }) : t('Loading the shared screen')}
        </span>
      </p>
    </div>
  )
}

/** The button that replaces another takes the focus, so that the keyboard does not lose its place. */
const takeFocus = (button: HTMLButtonElement | null) => button?.focus()

interface SelfSharePlaceholderProps {
  /**
   * 'window' has its own icon and title; other values are shown as a screen.
   */
  surface: string
  /** The laser or a pen is switched on. */
  pointing?: boolean
  /**
   * Focuses the button when it mounts, so leave it off when the card appears without a click. The
   * ref function is defined outside the components and stays the same between renders; one made
   * inside would take the focus again at each render.
   */
  takesFocus?: boolean
  onShowPreview: () => void
}

/** What the sharer sees in place of their own screen, which would otherwise fill with copies of itself. */
export function SelfSharePlaceholder({
  surface,
  pointing,
  takesFocus,
  onShowPreview,
}: SelfSharePlaceholderProps) {
  // While pointing is on, the paragraph holds an instruction instead of an explanation, and so it
  // drops the data-needs-room mark that the icon above it keeps.
  const t = useTranslation()
  const isWindow = surface === 'window'
  const Icon = isWindow ? AppWindow : Monitor
  return (
    <section aria-label={t('Shared screen')} className="hv-cover hv-self-share">
      <div data-needs-room="" className="hv-identity-mark hv-share-mark relative mb-1">
        <Icon aria-hidden className="size-1/2" />
        <span className="absolute -top-1 -right-1 size-3.5 rounded-full bg-live ring-3 ring-stage-tile motion-safe:animate-breathe" />
      </div>
      <h2 className="text-lg font-semibold">
        {isWindow ? t("You're sharing a window") : t("You're sharing your screen")}
      </h2>
      <p data-needs-room={pointing ? undefined : ''} className="max-w-sm text-sm text-balance text-white/70">
        {pointing
          ? t('To point or draw on your screen, show your preview first.')
          : t(
              'Everyone in the meeting can see it. Your preview stays hidden here so your screen doesn’t fill with copies of itself.',
            )}
      </p>
      <Button
        ref={takesFocus ? takeFocus : undefined}
        variant="outline"
        className="pointer-events-auto mt-1"
        onClick={onShowPreview}
      >
        <Eye aria-hidden />
        {t('Show preview')}
      </Button>
    </section>
  )
}

/**
 * The counterpart of the Show preview button. With takesFocus set, a keyboard user who has just
 * opened the preview can close it again with the next key press.
 */
export function HidePreviewButton({ takesFocus, onHide }: { takesFocus?: boolean; onHide: () => void }) {
  const t = useTranslation()
  return (
    <button
      ref={takesFocus ? takeFocus : undefined}
      type="button"
      className="hv-stage-button focus-ring px-3"
      onClick={onHide}
    >
      <EyeOff aria-hidden className="size-4" />
      {t('Hide preview')}
    </button>
  )
}
