import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { logger } from '@/lib/logging/logger'
import { useAuth } from '@/lib/session/AuthProvider'
import { preloadMediaEngine } from '@/realtime/media/loadMediaEngine'
import { cleanDisplayName } from '@/realtime/room/records/participants/displayNames'
import { PREJOIN_NAME_MAX_LENGTH, type PrejoinChoice, type PreJoinScreenProps } from './prejoinChoice'
import { useOwnRooms } from './rooms/useOwnRooms'

export type DeviceChoice = Pick<PrejoinChoice, 'devices' | 'isCameraOn' | 'isMicOn' | 'micTouched'>

/**
 * The name, the room and the Join button. Only the first press counts; `onJoin` follows when the
 * preview has handed over the devices.
 */
export function useJoinForm(props: PreJoinScreenProps) {
  const { roomName, initialName, showRoomIdInput = false, mustPickRoom = false } = props
  const { user } = useAuth()
  const [typedName, setName] = useState<string | null>(null)
  const [typedRoomId, setRoomId] = useState('')
  const [choice, setChoice] = useState<Promise<PrejoinChoice> | null>(null)
  const wasPressed = useRef(false)
  const ownRooms = useOwnRooms(mustPickRoom ? user : null)
  const selectedRoom = mustPickRoom ? ownRooms.picked : null
  // A name that arrives late, with the profile, fills the field as long as nobody has typed.
  const name = typedName ?? (initialName || user?.full_name || user?.name || '')
  const shownName = cleanDisplayName(name, PREJOIN_NAME_MAX_LENGTH)
  const roomId = showRoomIdInput ? typedRoomId.trim() : (selectedRoom?.channelName ?? '')
  const canJoin = shownName !== '' && (roomId !== '' || !(showRoomIdInput || mustPickRoom))

  const preload = useEffectEvent(() => {
    // People who only watch may never need the media engine.
    if (!props.isViewerOnly) preloadMediaEngine()
    props
      .preload?.()
      .catch((error: unknown) => logger.warn('[PreJoin] The room is loaded after the press:', error))
  })
  useEffect(() => preload(), [])

  const onJoin = useEffectEvent(props.onJoin)
  useEffect(() => {
    let isShown = true
    void choice?.then((made) => isShown && onJoin(made))
    return () => void (isShown = false)
  }, [choice])

  const join = (handOver: () => Promise<DeviceChoice>) => {
    if (!canJoin || wasPressed.current) return
    wasPressed.current = true
    const person = { name: shownName, roomId, selectedRoom }
    setChoice(handOver().then((devices) => ({ ...person, ...devices })))
  }
  const channelName = roomName || selectedRoom?.channelName || ''
  return {
    user,
    name,
    setName,
    typedRoomId,
    setRoomId,
    ownRooms,
    selectedRoom,
    channelName,
    canJoin,
    join,
    isJoining: choice !== null,
  }
}

export type JoinFormState = ReturnType<typeof useJoinForm>
