import type { ComponentProps } from 'react'
import { isRecorderMode } from '@/lib/live/recorderMode'
import { LOADER_STATUS_TEXT } from '@/lib/loader/loaderCopy'
import type { LoaderSceneSource } from '@/lib/loader/loaderScenes'
import { cn } from '@/lib/look/classNames'
import { resolveLoaderBrand, type LoaderBrand } from './loaderBrand'
import { LoaderPicture } from './LoaderPicture'
import { getPageTone, usePageTone, type LoaderTone } from './loaderTone'
import { useLoaderCopyLine } from './useLoaderCopyLine'
import { useLoaderScene } from './useLoaderScene'
import { useLoaderWords } from './useLoaderWords'
import { useWindowCenter } from './useWindowCenter'

type LoaderVariant = 'screen' | 'page' | 'panel' | 'compact' | 'inline'

export interface LoaderSceneProps extends Omit<ComponentProps<'div'>, 'ref' | 'role'> {
  variant?: LoaderVariant
  /** What is being loaded; read out, and shown under or instead of the scene's lines. */
  label?: string
  /** The tone of the ground it stands on; that of the page's theme unless said otherwise. */
  tone?: LoaderTone
  brand?: LoaderBrand | null
}

/** The one loading state of the product: an animated scene, its line of copy and a status for screen readers. */
export function LoaderScene(props: LoaderSceneProps) {
  return isRecorderMode() ? <EmptyLoader {...props} /> : <AnimatedLoader {...props} />
}

/** Keeps the place of a loader in recordings, which never show one. */
function EmptyLoader({
  variant = 'panel',
  tone = getPageTone(),
  className,
  label: _label,
  brand: _brand,
  children: _children,
  ...rest
}: LoaderSceneProps) {
  return (
    <div
      {...rest}
      className={cn(`sl sl--${variant}`, className)}
      data-sl-tone={tone}
      data-sl-brand="neutral"
    />
  )
}

function AnimatedLoader(props: LoaderSceneProps) {
  const pageTone = usePageTone()
  const { variant = 'panel', tone = pageTone, label = '', brand, className, style, children, ...rest } = props
  const { scene, isContinuing, attach, rootRef } = useLoaderScene<HTMLDivElement>()
  useWindowCenter(rootRef, variant === 'page')
  const { isNeutral, vars } = resolveLoaderBrand(brand)
  return (
    <div
      {...rest}
      ref={attach}
      role="status"
      className={cn(`sl sl--${variant}`, !isContinuing && 'sl--enter', className)}
      data-sl-scene={scene.id}
      data-sl-tone={tone}
      data-sl-brand={isNeutral ? 'neutral' : undefined}
      style={{ ...vars, ...style }}
    >
      <LoaderPicture scene={scene} />
      <Words
        scene={scene}
        label={label}
        isSmall={variant === 'compact' || variant === 'inline'}
        isContinuing={isContinuing}
      />
      {children}
    </div>
  )
}

interface WordsProps {
  scene: LoaderSceneSource
  label: string
  isSmall: boolean
  isContinuing: boolean
}

/** Screen readers hear the status alone; the playful lines are for the eyes. */
function Words({ scene, label, isSmall, isContinuing }: WordsProps) {
  const { say, isWaiting } = useLoaderWords()
  const rotates = !isSmall || !label
  const { line, hasChanged } = useLoaderCopyLine(scene, rotates)
  const status = label && !isWaiting ? label : say(LOADER_STATUS_TEXT)
  const copy = rotates ? say(line) : status
  return (
    <div className="sl-words">
      <span className="sl-sr">{status}</span>
      <p
        key={copy}
        className={cn('sl-copy', isContinuing && !hasChanged && 'sl-copy--still')}
        aria-hidden="true"
      >
        {copy}
      </p>
      {rotates && !isSmall && (
        <p className="sl-detail" aria-hidden="true">
          {status}
        </p>
      )}
      {!isSmall && <div className="sl-rail" aria-hidden="true" />}
    </div>
  )
}
