/*
 * Checks with tables of cases where visitors of an ended webinar are sent, which notice they read
 * and which template draws the page. It also ties two modules together: the notices in
 * replayNotice need counterparts in the sentence lists of sessionNoun.
 */
import { expect, it } from 'vitest'
import { resolveLandingTemplate } from '../page/landingTemplate'
import { wordingFor } from '../page/sessionNoun'
import { REPLAY_NOTICE_TEXTS, replayNoticeText } from './replayNotice'
import { buildPostEventReplayPath, postEventReplayRedirect } from './replayPaths'

const PAGE = '/PostEventReplay?webinar_id='

// A share token reaches the path only with access "open", and is trimmed and encoded there. A
// blank id gives no path at all, even with a token.
it.each([
  ['a b', undefined, 'token', `${PAGE}a%20b`],
  ['w1', 'registration', 'token', `${PAGE}w1`],
  ['w1', 'open', ' to&ken ', `${PAGE}w1&share_token=to%26ken`],
  [' ', 'open', 'token', ''],
])('the replay page of %j with access %j and token %j', (id, access, token, path) => {
  expect(buildPostEventReplayPath(id, access, token)).toBe(path)
})

// Each of the last four rows has one fact that alone keeps somebody where they are.
it.each([
  [{ ended: true }, `${PAGE}w1`],
  [{ ended: true, role: 'viewer' }, `${PAGE}w1`],
  [{ ended: false }, ''],
  [{ ended: true, role: 'co-host' }, ''],
  [{ ended: true, alreadyAdmitted: true }, ''],
  [{ ended: true, isRecorder: true }, ''],
])('who comes to a webinar with %j goes to %j', (facts, path) => {
  expect(postEventReplayRedirect({ webinarId: 'w1', ...facts })).toBe(path)
})

// "ready" with open access but no token counts as unavailable, since nobody could reach that
// replay; an unknown status such as "paused" does too.
it.each([
  ['ready', 'open', '', true, REPLAY_NOTICE_TEXTS.open.unavailable],
  ['ready', 'open', 'token', true, REPLAY_NOTICE_TEXTS.open.ready],
  ['ready', 'registration', '', undefined, REPLAY_NOTICE_TEXTS.gated.ready],
  ['processing', 'registration', '', false, REPLAY_NOTICE_TEXTS.gatedClosed.processing],
  ['paused', 'registration', '', true, REPLAY_NOTICE_TEXTS.gated.unavailable],
])(
  'a replay that is %s with access %j and token %j, sign-up open: %s',
  (status, access, token, open, notice) => {
    expect(replayNoticeText(status, access, token, open)).toBe(notice)
  },
)

// Fails when a notice that says "webinar" is added or reworded without its meeting and live stream
// versions.
it.each(['meeting', 'live stream'] as const)('no notice calls a %s a webinar', (noun) => {
  const notices = Object.values(REPLAY_NOTICE_TEXTS).flatMap((group) => Object.values(group))
  for (const notice of notices) expect(wordingFor(noun)(notice)).not.toMatch(/webinar/i)
})

// In the second row the settings win over layout_type, and only then is their "standard" exchanged
// for "classic_saas".
it.each([
  [{ settings: { preferred_layout_type: 'unheard_of' }, layout_type: 'agenda_first' }, true, 'agenda_first'],
  [{ settings: { preferredLayoutType: 'standard' }, layout_type: 'agenda_first' }, false, 'classic_saas'],
  [{ layout_type: 'editorial_event' }, false, 'editorial_event'],
  [{}, false, 'standard'],
])('the template of %j, standard allowed: %s, is %s', (event, allowStandard, template) => {
  expect(resolveLandingTemplate(event, { allowStandard })).toBe(template)
})
