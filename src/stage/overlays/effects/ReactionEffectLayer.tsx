import { useEffect, useEffectEvent, useState } from 'react'
import { STAGE_LEVELS } from '../../chrome'
import { findEffect, type ReactionEffect } from '../../rules/reactionEffects'
import { Detonation, EmojiShower, PaperBursts } from './motions'
import { effectLengthMs } from './particles'
import { recordedLengthMs, RecordingSafeShower } from './RecordingSafeShower'
import './effects.css'

interface ReactionEffectLayerProps {
  /** An effect's id, "__" and a part that is new each time, so that an effect can be repeated. */
  activeEffect: string | null
  onEffectComplete?: () => void
  isRecorderMode?: boolean
}

const lengthMs = (effect: ReactionEffect, isRecorderMode: boolean): number =>
  isRecorderMode ? recordedLengthMs(effect) + 100 : effectLengthMs(effect)

function Firing({
  effect,
  onEffectComplete,
  isRecorderMode = false,
}: ReactionEffectLayerProps & { effect: ReactionEffect }) {
  const [isOver, setIsOver] = useState(false)
  const end = useEffectEvent(() => {
    setIsOver(true)
    onEffectComplete?.()
  })
  useEffect(() => {
    const timer = setTimeout(() => end(), lengthMs(effect, isRecorderMode))
    return () => clearTimeout(timer)
  }, [effect, isRecorderMode])
  if (isOver) return null
  const EmojiMotion = effect.motion === 'detonate' ? Detonation : EmojiShower
  const Live = effect.motion === 'paper' ? PaperBursts : EmojiMotion
  const Motion = isRecorderMode ? RecordingSafeShower : Live
  return (
    <div aria-hidden className="hv-effect-layer" style={{ zIndex: STAGE_LEVELS.reactions }}>
      <Motion effect={effect} />
    </div>
  )
}

/** Plays one effect over the whole window; a new firing replaces the running one. */
export function ReactionEffectLayer(props: ReactionEffectLayerProps) {
  const effect = findEffect(props.activeEffect?.split('__')[0] ?? '')
  return effect ? <Firing key={props.activeEffect} effect={effect} {...props} /> : null
}
