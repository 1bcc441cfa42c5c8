/*
 * Checks the room form's validators and its payload builder, then the deletion of a room that
 * stands in two lists. Everything is called directly, without rendering a screen; the deletion
 * runs against fake operations that reject with a chosen status.
 */
import { describe, expect, it, vi } from 'vitest'
import { buildRoomPayload, findSlugFault, roomFormOf, validateRoomPassword } from './editor/roomForm'
import { deleteRoomEverywhere } from './my-rooms/RoomDialogs'

describe('the room editor', () => {
  // Each row pins which fault is named. The third password has 66 characters and is a keyboard
  // sequence too, so length must be judged first. The fourth shows that "password" is found
  // through capitals and spaces, the fifth through a zero for the "o".
  it.each([
    ['', 'Password is required for protected rooms'],
    ['Ab1!', 'At least 10 characters'],
    ['qwerty'.repeat(11), 'Max 64 characters'],
    ['My PASS word 7!', 'Avoid common passwords and keyboard sequences'],
    ['Passw0rd-Harbor', 'Avoid common passwords and keyboard sequences'],
    ['harbor-sunrise', 'Use uppercase, lowercase, number, and symbol'],
    ['Harbor-Sunrise-7', ''],
  ])('judges the password "%s"', (password, fault) =>
    expect(validateRoomPassword(true, password)).toBe(fault),
  )

  // A room may keep its own address though the list of taken ones contains it, and capitals make
  // no difference: "lab" passes for the room at "Lab". An empty address is a fault only where the
  // room already had one.
  it.each([
    ['', '', ''],
    ['', 'lab', 'Enter a room URL.'],
    ['lab', 'Lab', ''],
    ['office', 'lab', 'That room URL is already in use. Try another one.'],
  ])('judges the address "%s" of a room at "%s"', (slug, ownSlug, fault) =>
    expect(findSlugFault(slug, ownSlug, ['Lab', 'Office'])).toBe(fault),
  )

  it('hands over all of a new room, and of a stored one only what was edited', () => {
    const hidden = { allow_chat: false, privacy_mode: true, waiting_room_title: 'Soon' }
    const opened = roomFormOf({
      name: 'Lab',
      slug: 'lab',
      settings: { ...hidden, has_password: true, password_protected: true },
    })
    expect(buildRoomPayload(opened, null)).toMatchObject({
      roomName: 'Lab',
      requirePassword: true,
      settings: hidden,
    })
    // The spaces and hyphens must be trimmed before comparing: name and slug then equal the stored
    // ones and stay out of the payload.
    const edited = { ...opened, name: ' Lab ', slug: '-lab-', description: 'Tests' }
    const settings = { ...opened.settings, allow_chat: true }
    expect(buildRoomPayload({ ...edited, settings }, opened)).toEqual({
      description: 'Tests',
      settings: { allow_chat: true },
    })
  })
})

it('deletes the rest of a room whose studio folder is gone already', async () => {
  const onDeleteRoom = vi.fn<(id: string) => Promise<void>>(async () => {})
  const room = { id: 'r', roomSources: ['meeting', 'eventFolder'], roomSourceIds: { eventFolder: 'f' } }
  const refusing = (status: number, more: object = {}) => ({
    onDeleteRoom,
    onDeleteStudioRoom: () => Promise.reject(Object.assign(new Error('No'), { status, ...more })),
  })
  const booked = { code: 'ROOM_IS_BOOKED', payload: { sessions: ['Sync', 'Launch'] } }
  await expect(deleteRoomEverywhere(room, refusing(409, booked))).rejects.toThrow('for “Sync”, “Launch”.')
  await expect(deleteRoomEverywhere(room, refusing(500))).rejects.toThrow('No')
  await deleteRoomEverywhere(room, refusing(404))
  // The mock is shared by all three attempts, so a single call proves that the 409 and the 500
  // stopped before the room itself was deleted.
  expect(onDeleteRoom.mock.calls).toEqual([['r']])
})
