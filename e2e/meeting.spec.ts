/*
 * Plays whole meetings through the pages of hosts and guests: coming in, being kept out, handing
 * over, leaving and ending. Each person has a page of their own, and a step by one is checked by
 * what another reads or sees. The order of entering matters, since it decides who waits, who is
 * replaced and whose chat is kept. Where a test needs special door rules or a failing server, it
 * sets them on the platform first.
 */
import type { PlatformProcess } from './support/platform'
import { expect, test } from './support/test'

/** Makes another room of the demo host, and returns its name in addresses. */
async function makeRoom(platform: PlatformProcess, token: string, settings: object): Promise<string> {
  // The settings are spread after the name, so a caller may replace Board too. The token makes
  // this a call by the host it belongs to.
  const { data } = await platform.call<{ data: { roomId: string } }>(
    'POST',
    '/api/rooms',
    { roomName: 'Board', ...settings },
    token,
  )
  return data.roomId
}

test('a host and a guest meet: from the link, through a reload, to the end for everyone, and again', async ({
  person,
}) => {
  // Triples the time limit of this test.
  test.slow()
  const hana = await person('Hana', { signedIn: true })
  const gus = await person('Gus')
  // Gus knocks while no host is there, so he must be told to wait. His second try, after Hana has
  // entered, gets him in.
  await gus.knocks()
  await gus.reads('Waiting for the host')
  await hana.enters()
  await gus.presses('Try again')
  await gus.sees('Hana')
  await hana.sees('Gus')

  await hana.page.getByTitle('Rename session').click()
  await hana.page.keyboard.type('Monday planning')
  await hana.page.keyboard.press('Enter')
  await gus.reads('Monday planning')

  await gus.presses('Mute')
  // The button still has the focus after the click. The space bar must unmute, not press it.
  await gus.page.keyboard.down('Space')
  await expect(gus.button('Mute')).toBeVisible()
  await gus.page.keyboard.up('Space')
  await expect(gus.button('Unmute')).toBeVisible()
  await gus.presses('Turn camera off')
  await expect(gus.button('Turn camera on')).toBeVisible()
  await gus.page.reload()
  await gus.isInside()
  await expect(gus.button('Turn camera on')).toBeVisible()
  await expect(gus.button('Unmute')).toBeVisible()
  // Tried again after the reload, where he came back muted: holding the bar unmutes him, and
  // letting go must mute him again.
  await gus.page.keyboard.down('Space')
  await expect(gus.button('Mute')).toBeVisible()
  await gus.page.keyboard.up('Space')
  await expect(gus.button('Unmute')).toBeVisible()

  // The arrow stands beside the round button, also over the longer captions of other languages.
  const share = hana.button('Share screen').locator('span')
  // The first span is the round face and the last one the caption. A longer text in the caption
  // must not push the arrow away.
  await share.last().evaluate((caption) => void (caption.textContent = 'Compartilhar a tela'))
  // The arrow has to start where the face ends, within half a pixel. With a face at 100 that is 48
  // wide, the arrow belongs at 148.
  const [face, arrow] = [await share.first().boundingBox(), await hana.button('Share Options').boundingBox()]
  expect(arrow?.x).toBeCloseTo((face?.x ?? 0) + (face?.width ?? 0), 0)

  await hana.endsForAll()
  await gus.isOnExitPage('ended')
  // The same room must open again after it was ended for everyone, without a trace of the ended
  // state for either of them.
  await hana.enters()
  await gus.enters()
  await hana.sees('Gus')
})

test('a host who reloads goes on with the meeting, and who opens the room anew for somebody else does not', async ({
  person,
}) => {
  test.slow()
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  await hana.enters()
  await gus.enters()
  await gus.says('Our plan')
  await hana.opensTab('Chat')
  await hana.readsInChat('Our plan')
  // Gus goes first, so Hana is alone when she reloads and the old message cannot come from his
  // page.
  await gus.leaves()
  await hana.page.reload()
  await hana.isInside()
  await hana.opensTab('Chat')
  await hana.readsInChat('Our plan')

  // This time she leaves instead of reloading. The room is then empty, and entering it again
  // begins a new meeting with an empty chat.
  await hana.leaves()
  await hana.enters()
  const nia = await person('Nia')
  await nia.enters()
  await nia.says('Good morning')
  await hana.opensTab('Chat')
  for (const one of [hana, nia]) {
    // The new message is awaited first, which shows that the chat has loaded. An empty panel would
    // otherwise pass the count of zero below.
    await one.readsInChat('Good morning')
    await expect(one.page.getByText('Our plan')).toHaveCount(0)
  }
})

test('password, lock and waiting room keep a guest out until the host wants them in', async ({
  person,
  platform,
}) => {
  test.slow()
  const hana = await person('Hana', { signedIn: true })
  const room = await makeRoom(platform, hana.token, { requirePassword: true, password: 'open sesame' })
  await hana.enters(room)
  await hana.presses(/Meeting is unlocked/)
  await expect(hana.button(/Meeting is locked/)).toBeVisible()

  const gus = await person('Gus', { phone: true })
  await gus.opens(`/${room}`)
  // A part of the real password is tried first, so a partial match must not open the door.
  await gus.fills('Room password', 'sesame')
  await gus.presses('Join room')
  await gus.reads('That password is not right')
  await gus.fills('Room password', 'open sesame')
  await gus.presses('Join room')
  await gus.joins()
  // The right password does not overrule the lock.
  await gus.reads('This room is locked')

  await hana.presses(/Waiting room is off/)
  await hana.presses(/Meeting is locked/)
  // Waits until the change is no longer marked as busy. If Gus reloaded sooner, he could still
  // meet the locked door.
  await expect(hana.button(/Meeting is unlocked/)).not.toHaveAttribute('aria-busy')
  await gus.page.reload()
  await hana.reads('Gus is waiting to join')
  await hana.presses('Admit Gus into the call')
  await gus.sees('Hana')

  await hana.picks('Leave', 'Remove Everyone Else')
  await hana.presses('Remove everyone')
  await gus.isOnExitPage('removed')
  // Knocking straight after the removal must lead to a page of its own instead of a second request
  // to join.
  await gus.knocks(room)
  await gus.isOnExitPage('door-recently-removed')
})

test('the host hands the room over and leaves; a second device takes the place of the first', async ({
  person,
}) => {
  test.slow()
  const hana = await person('Hana', { signedIn: true })
  const hanaOnPhone = await person('Hana', { signedIn: true, phone: true })
  const gus = await person('Gus')
  // The phone goes in first, so it is the one that has to give way when the same account enters
  // elsewhere.
  await hanaOnPhone.enters()
  await hana.enters()
  await hanaOnPhone.isOnExitPage('opened-elsewhere')

  await gus.enters()
  await hana.picks('Leave', 'Leave and Assign Host')
  await hana.page.getByRole('radio', { name: /Gus/ }).check()
  await hana.presses('Transfer host & leave')
  await hana.isOnExitPage('left')
  await gus.doesNotSee('Hana')
  // Ending for all is a host's action, so it shows that the role really reached Gus after Hana had
  // gone.
  await gus.endsForAll()
})

test('a keyboard alone runs the meeting, and no dialog loses its place', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  const { keyboard } = hana.page
  // Presses Tab again and again until the wanted button shows keyboard focus, without a pause and
  // for 20 seconds at most. It begins with a press, so a button that already has the focus is
  // found again only after a full round. Therefore the loop below calls it once for Leave and
  // afterwards just checks the focus.
  const tabsTo = (name: string) =>
    expect(async () => {
      await keyboard.press('Tab')
      expect(await hana.button(name).evaluate((button) => button.matches(':focus-visible'))).toBe(true)
    }).toPass({ intervals: [0], timeout: 20_000 })
  // Expects the focus to be inside whatever Enter opened, because a dialog or menu that leaves it
  // behind is lost to a keyboard.
  const opensByKey = async (role: 'dialog' | 'alertdialog' | 'menu') => {
    await keyboard.press('Enter')
    await expect(hana.page.getByRole(role).locator(':focus')).toBeVisible()
  }
  await hana.opens('/demo')
  await expect(hana.field('Your name')).toBeVisible()
  await tabsTo('Join')
  await keyboard.press('Enter')
  await hana.isInside()

  await tabsTo('Turn camera off')
  await keyboard.press('Space')
  // The button changes its name when pressed but must keep the focus, or the next Tab would start
  // from somewhere else.
  await expect(hana.button('Turn camera on')).toBeFocused()
  await tabsTo('Settings')
  await opensByKey('dialog')
  await keyboard.press('Escape')
  await expect(hana.button('Settings')).toBeFocused()

  await tabsTo('Leave')
  // The first round cancels and must land on Leave again, which the second round checks at its
  // start. The second one then ends the meeting.
  for (const answer of ['Cancel', 'End for all']) {
    await expect(hana.button('Leave')).toBeFocused()
    await opensByKey('menu')
    // The End key jumps to the last entry of the menu, which has to be the one that ends the
    // meeting.
    await keyboard.press('End')
    await expect(hana.page.getByRole('menuitem', { name: 'End Meeting for All' })).toBeFocused()
    await opensByKey('alertdialog')
    await tabsTo(answer)
    await keyboard.press('Enter')
  }
  await hana.isOnExitPage('ended')
})

test('a link without a room says so, and a door that fails can be tried again', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.opens('/no-such-room')
  await hana.reads('We could not find this room')

  // Three token requests fail, and then the fault is used up. The error must show by then, and the
  // retry finds a server that answers.
  await platform.fault({ on: 'POST /agora/rtc-token', status: 500, times: 3 })
  await hana.knocks()
  await hana.reads('We could not connect you to the meeting media.', { timeout: 10_000 })
  await hana.presses('Retry connection')
  await hana.isInside()
  // Waits from before the leaving, since the page sends this request on its way out.
  const saved = hana.page.waitForResponse('**/rooms/save-meeting-session')
  await hana.leaves()
  expect((await saved).status()).toBe(200)
})
