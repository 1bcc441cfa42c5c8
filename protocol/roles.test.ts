/*
 * Checks how free-form role names and session types resolve to a permission role, and what that
 * role may then do or is called.
 */
import { describe, expect, it } from 'vitest'
import { hasRolePermission, normalizePermissionRole, permissionRoleLabel } from './roles'

describe('roles', () => {
  // Only a result of attendee turns into viewer in webinar-like sessions, so a speaker in a
  // webinar stays presenter.
  it.each([
    ['  Co-Host ', undefined, 'admin'],
    ['participant', 'live stream', 'viewer'],
    ['participant', 'Live-Stream', 'viewer'],
    ['speaker', 'webinar', 'presenter'],
    ['astronaut', undefined, 'attendee'],
    ['astronaut', 'auction', 'viewer'],
    [undefined, ' EVENT ', 'viewer'],
    ['user', 'meeting', 'attendee'],
  ])('%s in a session of type %s is %s', (role, sessionType, expected) => {
    expect(normalizePermissionRole(role, { sessionType })).toBe(expected)
  })

  // Unknown roles count as attendee, the one role that may raise a hand. Names inherited from
  // Object.prototype, such as "constructor", must be refused like unknown ones.
  it.each([
    ['owner', 'studio', 'assignRoles', true],
    ['moderator', 'rooms', 'delete', false],
    ['moderator', 'elements', 'delete', true],
    ['owner', 'studio', 'raiseHand', false],
    ['viewer', 'studio', 'raiseHand', false],
    ['astronaut', 'studio', 'raiseHand', true],
    ['owner', 'studio', 'constructor', false],
    ['owner', '__proto__', 'toString', false],
  ])('%s in %s may %s: %s', (role, area, action, expected) => {
    expect(hasRolePermission(role, area, action)).toBe(expected)
  })

  it('labels people as they are seen', () => {
    expect([permissionRoleLabel('panelist'), permissionRoleLabel(undefined)]).toEqual([
      'Presenter',
      'Attendee',
    ])
  })
})
