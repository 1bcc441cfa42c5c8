import { expect, it, vi } from 'vitest'
import { readRoomCaptionsChoice, roomCaptionsChoiceKey, saveRoomCaptionsChoice } from './roomCaptionsChoice'

it('keeps a choice for its session alone', () => {
  saveRoomCaptionsChoice('demo', 's1', 'hana', false)
  expect(readRoomCaptionsChoice('demo', 's1', 'hana')).toBe(false)
  expect(readRoomCaptionsChoice('demo', 's2', 'hana')).toBeNull()
})

it('holds over an earlier choice also when there is no room left for it', () => {
  saveRoomCaptionsChoice('full', 's1', 'hana', true)
  vi.spyOn(localStorage, 'setItem').mockImplementationOnce(() => {
    throw new DOMException('Full.', 'QuotaExceededError')
  })
  saveRoomCaptionsChoice('full', 's1', 'hana', false)
  expect(readRoomCaptionsChoice('full', 's1', 'hana')).toBe(false)
})

it('goes on to the older key past a broken entry', () => {
  localStorage.setItem(roomCaptionsChoiceKey('weekly', 'hana'), '{')
  sessionStorage.setItem('halvo:captions:["weekly","old"]', '{"sessionId":"s1","enabled":true}')
  expect(readRoomCaptionsChoice('weekly', 's1', 'hana', 'old')).toBe(true)
})
