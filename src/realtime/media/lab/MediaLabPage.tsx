import { useCallback, useEffect, useState, useSyncExternalStore } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import type { RemoteUser } from '../MediaClient'
import { VIDEO_STREAM } from '../MediaClient'
import { JoinForm } from './JoinForm'
import { askForFault, clearFaults } from './labRequests'
import { LabTile } from './LabTile'
import { type LabSeat, type LabView, MediaLab } from './MediaLab'

function readSeat(): LabSeat {
  const asked = new URLSearchParams(window.location.search)
  return {
    channel: asked.get('channel') ?? 'demo',
    uid: Number(asked.get('uid')) || 1_000_000 + Math.floor(Math.random() * 1_000_000),
    role: asked.get('role') === 'audience' ? 'audience' : 'host',
    height: Number(asked.get('height')) || 360,
  }
}

const kilobits = (bits = 0) => `${Math.round(bits / 1000)} kbit/s`

interface Part {
  lab: MediaLab
  view: LabView
}

function OwnTile({ lab, view: { seat, microphone, camera, isSharing } }: Part) {
  const readFigures = useCallback(() => {
    const client = lab.client
    if (!client) return ''
    const {
      sendResolutionWidth,
      sendResolutionHeight,
      sendFrameRate = 0,
      sendBitrate,
    } = client.getLocalVideoStats()
    return `sends ${sendResolutionWidth} × ${sendResolutionHeight}, ${sendFrameRate} fps, ${kilobits(sendBitrate)}`
  }, [lab])
  const isPublished = (track: typeof microphone | typeof camera) =>
    track !== null && lab.client?.localTracks.includes(track)
  const isHost = seat?.role === 'host'
  return (
    <LabTile
      name={`You (${seat?.uid})`}
      picture={camera}
      sound={microphone}
      readFigures={readFigures}
      isMirrored
    >
      {isHost && microphone && (
        <>
          <Button size="sm" variant="outline" onClick={() => lab.run(() => lab.toggleMute(microphone))}>
            {microphone.muted ? 'Unmute microphone' : 'Mute microphone'}
          </Button>
          <Button size="sm" variant="outline" onClick={() => lab.run(() => lab.togglePublished(microphone))}>
            {isPublished(microphone) ? 'Unpublish microphone' : 'Publish microphone'}
          </Button>
          <Button
            size="sm"
            variant="ghost"
            onClick={() => lab.run(() => lab.effects.toggleNoiseSuppression(microphone))}
          >
            Noise suppression
          </Button>
        </>
      )}
      {isHost && camera && (
        <>
          <Button size="sm" variant="outline" onClick={() => lab.run(() => lab.toggleMute(camera))}>
            {camera.muted ? 'Unmute camera' : 'Mute camera'}
          </Button>
          <Button size="sm" variant="outline" onClick={() => lab.run(() => lab.togglePublished(camera))}>
            {isPublished(camera) ? 'Unpublish camera' : 'Publish camera'}
          </Button>
          <Button
            size="sm"
            variant="ghost"
            onClick={() => lab.run(() => lab.effects.toggleBackground(camera))}
          >
            Background
          </Button>
          <Button size="sm" variant="ghost" onClick={() => lab.run(() => lab.effects.toggleTouchUp(camera))}>
            Touch-up
          </Button>
          <Button
            size="sm"
            variant="outline"
            onClick={() => lab.run(() => (isSharing ? lab.stopSharing() : lab.share()))}
          >
            {isSharing ? 'Stop sharing' : 'Share screen'}
          </Button>
        </>
      )}
    </LabTile>
  )
}

function PersonTile({ lab, user }: { lab: MediaLab; user: RemoteUser }) {
  const { uid, hasAudio, hasVideo, audioTrack, videoTrack } = user
  const readFigures = useCallback(() => {
    const video = lab.client?.getRemoteVideoStats()[String(uid)]
    const audio = lab.client?.getRemoteAudioStats()[String(uid)]
    if (!video && !audio) return ''
    const { receiveResolutionWidth = 0, receiveResolutionHeight = 0, receiveFrameRate = 0 } = video ?? {}
    const sizes = `${receiveResolutionWidth} × ${receiveResolutionHeight}, ${receiveFrameRate} fps`
    return `${sizes}, ${kilobits(video?.receiveBitrate)}, sound ${kilobits(audio?.receiveBitrate)}`
  }, [lab, uid])
  return (
    <LabTile name={String(uid)} picture={videoTrack} sound={audioTrack} readFigures={readFigures}>
      <Badge variant={hasAudio ? 'success' : 'outline'}>{hasAudio ? 'Sends sound' : 'No sound'}</Badge>
      <Badge variant={hasVideo ? 'success' : 'outline'}>{hasVideo ? 'Sends picture' : 'No picture'}</Badge>
      {hasVideo && (
        <>
          <Button
            size="sm"
            variant="ghost"
            onClick={() => lab.run(() => lab.chooseStream(uid, VIDEO_STREAM.LOW))}
          >
            Small stream
          </Button>
          <Button
            size="sm"
            variant="ghost"
            onClick={() => lab.run(() => lab.chooseStream(uid, VIDEO_STREAM.HIGH))}
          >
            Full stream
          </Button>
          <Button size="sm" variant="ghost" onClick={() => lab.run(() => lab.receive(user, 'video'))}>
            {videoTrack ? 'Stop watching' : 'Watch'}
          </Button>
        </>
      )}
    </LabTile>
  )
}

/** The faults that people try most; tests have more. */
const FAULTS = [
  { label: 'Cut my link for 5 s', fault: { switch: 'media.cut', seconds: 5 } },
  { label: 'End my token in 10 s', fault: { switch: 'media.tokenLife', seconds: 10 } },
  { label: 'Hold my picture back', fault: { switch: 'media.holdBack', media: 'video' } },
  { label: 'Put me out', fault: { switch: 'media.putOut' } },
] as const

function Faults({ lab, seat: { channel, uid } }: { lab: MediaLab; seat: LabSeat }) {
  return (
    <section aria-label="Faults" className="flex flex-wrap gap-2">
      {FAULTS.map(({ label, fault }) => (
        <Button
          key={label}
          size="sm"
          variant="outline"
          onClick={() => lab.run(() => askForFault({ ...fault, channel, uid }))}
        >
          {label}
        </Button>
      ))}
      <Button size="sm" variant="ghost" onClick={() => lab.run(clearFaults)}>
        Clear faults
      </Button>
    </section>
  )
}

function Channel({ lab, view, seat }: Part & { seat: LabSeat }) {
  const nextRole = seat.role === 'host' ? 'audience' : 'host'
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <Button variant="outline" onClick={() => lab.run(() => lab.setRole(nextRole))}>
          {nextRole === 'host' ? 'Go on stage' : 'Join the audience'}
        </Button>
        <Button variant="outline" onClick={() => lab.run(() => lab.leave())}>
          Leave
        </Button>
      </div>
      <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,22rem),1fr))] gap-4">
        <OwnTile lab={lab} view={view} />
        {view.people.map((user) => (
          <PersonTile key={String(user.uid)} lab={lab} user={user} />
        ))}
      </div>
      <Faults lab={lab} seat={seat} />
    </>
  )
}

/** `/__media`: the media network before the Studio shows it. Needs the platform's test controls. */
export default function MediaLabPage() {
  const [lab] = useState(() => new MediaLab())
  const view = useSyncExternalStore(lab.subscribe, lab.get)
  useEffect(() => {
    // Checks reach client and tracks here, for what has no button.
    Object.assign(window, { mediaLab: lab })
    return () => void lab.leave()
  }, [lab])
  return (
    <main className="mx-auto flex max-w-page flex-col gap-6 p-4 sm:p-8">
      <header className="flex flex-wrap items-center gap-3">
        <h1 className="text-2xl font-semibold">Media network</h1>
        <Badge role="status" variant={view.connection === 'CONNECTED' ? 'success' : 'outline'}>
          {view.connection}
        </Badge>
      </header>
      {view.problem && <Alert title="That did not work">{view.problem}</Alert>}
      {view.seat ? (
        <Channel lab={lab} view={view} seat={view.seat} />
      ) : (
        <JoinForm
          seat={readSeat()}
          isJoining={view.connection !== 'DISCONNECTED'}
          onJoin={(seat) => void lab.run(() => lab.join(seat))}
        />
      )}
      <section className="flex flex-col gap-2">
        <h2 className="text-base font-semibold">Events</h2>
        <ol
          aria-label="Events"
          className="max-h-80 overflow-auto rounded-xl border bg-card p-4 font-mono text-xs"
        >
          {view.events.map((event, index) => (
            <li key={view.events.length - index}>{event}</li>
          ))}
        </ol>
      </section>
    </main>
  )
}
