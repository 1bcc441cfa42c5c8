import { fetchRtcToken } from '@/realtime/room/credentials/tokens/fetchRtcToken'
import type { LabSeat } from '@/realtime/room/lab/labSeat'
import { GuestWaitingRoom } from '../screen/GuestWaitingRoom'

interface LabLobbyProps {
  seat: LabSeat
  /** Null leads back to the door. */
  onEnter: (seat: LabSeat | null) => void
}

/** A guest of `/__room` in front of the room. The address may bring the host's texts, as `title`, `welcome`, `cover`. */
export default function LabLobby({ seat, onEnter }: LabLobbyProps) {
  const { meetingId, participantId, agoraUid, name } = seat
  const asked = new URLSearchParams(window.location.search)
  const enter = async () => {
    const answer = await fetchRtcToken(meetingId, agoraUid, { participantId, freshRoomEntry: true })
    onEnter(answer.token ? seat : null)
  }
  return (
    <GuestWaitingRoom
      meetingId={meetingId}
      odId={participantId}
      odName={name}
      cameraOn
      micOn={false}
      title={asked.get('title') ?? meetingId}
      welcomeMessage={asked.get('welcome')}
      coverImage={asked.get('cover')}
      onAdmitted={() => void enter()}
    />
  )
}
