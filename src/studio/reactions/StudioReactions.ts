import { cutText, recordOf, textOf } from '@protocol/fields'
import type { CelebrationOverlay } from '@/audience/reactions/CelebrationEffectsLayer'
import { ReactionStream } from '@/audience/reactions/ReactionStream'
import { translate } from '@/lib/language/translate'
import { createLive, createLiveRecord, createSignal } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import type { RoomReaction } from '@/realtime/room/client/state/RoomState'
import { findEffect, REACTION_EMOJI_EFFECTS } from '@/stage/rules/reactionEffects'
import type { Studio } from '../state/Studio'
import { studioPart } from '../state/studioPart'
import { EffectQueue } from './EffectQueue'

const COOL_DOWN_MS = 500
const LONGEST_EMOJI = 16

/** What this person throws into the room, and what the others do. */
class StudioReactions {
  readonly stream: ReactionStream
  readonly effects = new EffectQueue()
  /** In focus mode effects are hidden on this page only. */
  readonly view = createLiveRecord({ focusMode: false })
  /** Overlays on stage that may contain celebrations to play. */
  readonly celebrations = createLive<readonly CelebrationOverlay[]>([])
  readonly activity = createSignal<['reaction-given' | 'reaction-received']>()
  readonly #studio: Studio
  #triggeredAt = Number.NEGATIVE_INFINITY
  /** The people whose hands were raised at the last call of `takeHands`; null before the first. */
  #raisedBy: ReadonlySet<string> | null = null

  constructor(studio: Studio) {
    this.#studio = studio
    this.stream = new ReactionStream(String(studio.entry.get().mediaUid))
  }

  readonly isEnabled = (): boolean =>
    this.#studio.role.get().canPresent || this.#studio.room.get().hostControls.allowGuestReactions

  /** Plays an effect for everybody, this page included. */
  readonly triggerEffect = (effectId: string): void => {
    const effect = findEffect(effectId)
    if (!effect || !this.isEnabled() || Date.now() - this.#triggeredAt < COOL_DOWN_MS) return
    this.#triggeredAt = Date.now()
    logger.info('[Studio][Effect][trigger]', { effectId, ...this.view.get() })
    if (!this.view.get().focusMode) this.effects.playNow(effectId)
    this.#studio.room.get().emitEffect(effectId)
    this.showOwn(effect.emoji)
    this.activity.emit('reaction-given')
  }

  /** Puts a bubble on the own tile. */
  showOwn(emoji: string): void {
    const { mediaUid, participantId, name } = this.#studio.entry.get()
    this.stream.addReaction({ senderKey: String(mediaUid), participantId, userName: name, emoji })
  }

  /** Shows what the room has passed on since the last call. */
  readonly takeFromRoom = (): void => {
    const { room, role } = this.#studio
    for (const { effect } of room.get().drainPendingEffects()) {
      const emoji = findEffect(effect.effectId)?.emoji
      if (!emoji) continue
      this.#play(effect.effectId)
      this.#showTheirs({ ...effect, reaction: emoji })
    }
    for (const { reaction } of room.get().drainPendingReactions()) {
      const effectId = REACTION_EMOJI_EFFECTS.get(this.#showTheirs(reaction))
      if (effectId && role.get().isRecorder) this.#play(effectId)
    }
  }

  /** Counts hands raised since the last call. This person's own also shows on their tile. */
  readonly takeHands = (): void => {
    const { room, entry } = this.#studio
    const { raisedHands } = room.get()
    const known = this.#raisedBy
    this.#raisedBy = new Set(raisedHands.map(({ participantId }) => participantId))
    for (const { participantId, agoraUid, name } of raisedHands) {
      if (!known || known.has(participantId)) continue
      if (participantId === entry.get().participantId) this.showOwn('✋')
      else this.stream.countHand(agoraUid || participantId, name || translate('Guest'))
    }
  }

  #play(effectId: string): void {
    if (!this.view.get().focusMode) this.effects.add(effectId)
  }

  /**
   * Shows another person's reaction, and returns its emoji. It comes as plain text or in a record.
   */
  #showTheirs({ reaction, agoraUid, userId, userName }: RoomReaction): string {
    const details = recordOf(reaction)
    const emoji = cutText(textOf(reaction) || textOf(details.emoji), LONGEST_EMOJI)
    if (!emoji) return ''
    this.stream.addReaction({
      senderKey: agoraUid || userId || userName || 'anon',
      participantId: userId,
      userName: userName || translate('Guest'),
      emoji,
      boosted: details.boosted === true,
    })
    this.activity.emit('reaction-received')
    return emoji
  }
}

export const reactionsOf = studioPart((studio) => new StudioReactions(studio))
