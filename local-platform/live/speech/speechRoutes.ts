/*
 * Connects the transcription of a platform to the outside: HTTP routes start and stop a room's
 * agent, and subscriptions tie it to people leaving, recordings and the end of sessions. Both
 * agent routes first pass needPlace, which settles the room, its running session and the caller.
 * What the whole meeting hears is written back into the agent's memory, where the socket handlers
 * look it up when a page hands in the same sentence. A separate control route lets tests speak
 * through the same Speech object.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { textOf } from '@protocol/fields'
import type { SpokenSegment } from '@protocol/room/captions'
import { text } from '@/lib/language/text'
import { normalizeCaptionLanguageId } from '@/realtime/speech/languages/captionLanguages'
import { bodyOf } from '../../ground/http/fields'
import { forbidden, notFound, Refusal } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { needGrant } from '../doors/tokenRoutes'
import { type LivePlatform, liveOf } from '../live'
import { runsRoom } from '../rooms/roles'
import { type HeardSpeech, segmentIdOf, speechOf } from './speech'
import { closeTranscriptsWithSessions, takeFirstWords } from './transcripts'

/** The caller must be in the room whose channel they name. */
function needPlace(live: LivePlatform, request: FastifyRequest) {
  // The grant is checked first, so a caller without one learns nothing about channels or sessions.
  const body = bodyOf(request)
  const { room, grant } = needGrant(live, request, body)
  const channel = body.needText('channelName', 'Name the channel.')
  // For the room "demo" this admits "demo" and "demo-breakout-1", but not "demo-2".
  if (channel !== room.key && !channel.startsWith(`${room.key}-breakout-`)) throw notFound()
  // A grant alone is not enough: its holder must also have joined a running session, otherwise the
  // answer is 409.
  const participant = room.participantOf(grant.participantId)
  if (!room.state || !participant) throw new Refusal(409, 'Join the room fully before turning on captions.')
  return { room, state: room.state, participant }
}

/**
 * Turns heard speech into the form that the transcript stores. The id has to be the one that pages
 * use, or recall would not find the sentence when a page hands it in.
 */
const segmentOf = ({
  participant,
  sentenceId,
  text,
  language,
  startMs,
  endMs,
}: HeardSpeech): SpokenSegment => ({
  id: segmentIdOf(participant, sentenceId),
  speakerUid: participant.person.agoraUid,
  participantId: participant.person.participantId,
  speaker: participant.person.name,
  text,
  language: normalizeCaptionLanguageId(language),
  startMs,
  endMs,
})

/** Starts and stops the transcription agent. The recorder starts it too: a recording gets its words from it. */
export function speechRoutes(api: FastifyInstance, live: LivePlatform) {
  const { platform } = live
  const speech = speechOf(platform)

  api.post('/agora/stt/ensure-auto', (request) => {
    const { room, state } = needPlace(live, request)
    const agent = speech.agentOf(room, state)
    // A page that merely comes back sends isResumed, so that it does not undo a host's stop.
    const agentId = bodyOf(request).flag('isResumed') ? agent.resume() : agent.start()
    // A null id is still a success unless transcription is switched off, so callers must look at
    // agentId.
    if (agentId || !state.hostControls.transcriptionOff) return { success: true, agentId }
    const error = text('Transcription is off for this session.')
    throw new Refusal(403, error, { code: 'TRANSCRIPTION_OFF', error })
  })

  api.post('/agora/stt/stop', (request) => {
    const { room, state, participant } = needPlace(live, request)
    if (!runsRoom(state, participant)) throw forbidden('Only hosts can stop the transcription.')
    // The assistant hears through the same agent.
    if (!state.assistant || state.assistant.paused) speech.agentOf(room, state).stop()
    // The answer is the same when the assistant keeps the agent running.
    return { success: true }
  })

  // Drafts pass through here too, under the same id as their final. Speech that not everybody
  // hears never arrives here; say remembers it as null itself.
  speech.heard.subscribe((heard) => {
    const { room } = heard
    const segment = segmentOf(heard)
    if (room.state) speech.agentOf(room, room.state).remember(segment.id, segment)
  })
  // Whoever left may have been the last reader. The agent is ended only after the grace period,
  // and only if nothing else needs it.
  platform.events.on('participant.left', ({ data }) => {
    const room = live.rooms.byId(textOf(data.roomId))
    if (room) speech.endUnneededAgent(room)
  })
  platform.events.on('recording.started', ({ data }) => takeFirstWords(platform, textOf(data.recordingId)))
  closeTranscriptsWithSessions(platform)
}

/** Tests speak for somebody, named by participant id, media uid or name: drafts word by word, then the final twice. */
export function speechControls(app: FastifyInstance, platform: Platform) {
  app.post('/local/say', async (request) => {
    const body = bodyOf(request)
    const room = liveOf(platform).rooms.find(body.text('room'))?.room
    // Read raw, as a uid may come as a number. An id or uid wins over a name, and of several
    // people with one name the first is taken.
    const { speaker } = body.all
    const named = [...(room?.participants.values() ?? [])].find(({ person }) => person.name === speaker)
    const participant = room?.find({ participantId: speaker, agoraUid: speaker }) ?? named
    if (!room || !participant) throw notFound('Nobody of that name is in that room.')
    const words = body.needText('text', 'Say something.').split(/\s+/)
    // All drafts and finals of a call share this key, which makes them one sentence. A number 0 is
    // kept; an empty text gets a random key.
    const sentence = String(body.number('sentence') ?? (body.text('sentence') || randomUUID()))
    // An empty text must become undefined, since only then does say fall back to the speaker's own
    // language.
    const language = body.text('language') || undefined
    const say = (count: number, isFinal: boolean) => {
      const said = words.slice(0, count).join(' ')
      if (!speechOf(platform).say(room, participant, { text: said, isFinal, sentence, language }))
        throw new Refusal(409, 'No transcription agent listens in this room.')
    }
    for (let count = 1; count <= words.length; count++) {
      say(count, false)
      // An everyMs of 0 is respected. By default three words take 900 ms, including the pause
      // before the final.
      await wait(body.number('everyMs') ?? 300)
    }
    // With final set to false the sentence stays open and a later call can continue it by the
    // returned key. The second copy reaches listeners again, but heard does not emit it twice.
    if (body.all.final !== false) for (let copy = 0; copy < 2; copy++) say(words.length, true)
    return { sentence }
  })
}
