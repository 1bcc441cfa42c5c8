/*
 * Takes four cards through one long meeting of a host and two guests: they are designed, answered,
 * corrected, reloaded and taken down. The order matters, because later steps count on earlier
 * ones, such as two votes, two clicks and two sign-ups. The same comparison runs before and after
 * the reload, so the answers must outlive the pages on which they were given.
 */
import { expect, test } from './support/test'

test('designed cards go on stage, guests answer them, and all pages agree, also after a reload', async ({
  person,
  platform,
}) => {
  test.slow()
  const hana = await person('Hana', { signedIn: true })
  const [gus, nia] = [await person('Gus'), await person('Nia')]
  const cardOf = ({ page }: typeof gus, key: string) =>
    page.locator(`[data-element-layer] .hve-wrap[data-type="${key}"]`)
  // The template's name serves twice: it is the button that picks the design, and the name under
  // which the finished card is put on stage. What fill does comes before the final press on Create
  // element.
  const design = async (kind: string, template: string, zone: string, fill?: () => Promise<void>) => {
    await hana.startsElement(kind)
    await hana.presses(template)
    await hana.page.getByRole('radio', { name: zone }).check()
    await fill?.()
    await hana.presses('Create element')
    await expect(hana.page.getByRole('dialog')).toHaveCount(0)
    await hana.putsOnStage(template)
  }
  await hana.enters()
  await Promise.all([gus.enters(), nia.enters()])

  await test.step('the host designs four cards', async () => {
    await design('Poll', 'Audience poll', 'Right side')
    await design('CTA', 'Limited offer', 'Lower left', async () => {
      // Pressed too early on purpose, with the link still empty, to see the complaint. After the
      // link is filled in, design presses the button again.
      await hana.presses('Create element')
      await hana.reads('Fix the highlighted fields to save.')
      await hana.page.getByLabel('Button link').fill('example.com/offer')
    })
    await design('Spin Wheel', 'Prize wheel', 'Top left')
    await design('Lead Capture', 'Guide sign-up', 'Center')
  })

  // Guests who were made co-host, as to share their screen, answer like all others.
  await hana.actsOn('Nia', 'Make co-host')
  await hana.presses('Spin the wheel')
  for (const [guest, option] of [
    [gus, 'Europe'],
    [nia, /^Asia Pacific/],
  ] as const) {
    await guest.presses(option)
    await guest.fills('Email address', `${guest.name.toLowerCase()}@example.com`)
    await guest.presses('Send it')
    await guest.reads("You're on the list")
    // Answers for the offer's address locally. The route is set on the context because one set on
    // the page would not cover the tab that the link opens.
    await guest.context.route('https://example.com/**', (route) => route.fulfill({ body: 'The offer' }))
    const opened = guest.context.waitForEvent('page')
    await guest.page.getByRole('link', { name: /^Get instant access/ }).click()
    await (await opened).close()
  }

  await test.step('correcting an option loses no vote', async () => {
    await hana.editsElement('Audience poll')
    await hana.fills('Options 2', 'All of Europe')
    await hana.presses('Save changes')
    await gus.reads('All of Europe')
  })

  // Nobody knows beforehand where the wheel stops, so the host's card supplies the prize with
  // which all three pages are compared.
  const prize = await cardOf(hana, 'wheel').locator('.hve-wheel-result').innerText()
  const allAgree = async () => {
    // One vote for each of two options makes 1 of 2, or 50%, for both. The card's text is matched
    // without spaces between label and figure.
    await expect(cardOf(hana, 'poll')).toContainText(
      /All of Europe50%Asia Pacific50%.*2 votes · updating live/,
    )
    await expect(cardOf(hana, 'cta')).toContainText('2 clicks')
    await expect(cardOf(gus, 'poll')).toContainText(/All of EuropeYour vote50%.*Thanks for voting · 2 votes/)
    await expect(cardOf(nia, 'poll')).toContainText('Asia PacificYour vote50%')
    await expect(cardOf(gus, 'lead')).toContainText('Signed up with gus@example.com')
    for (const somebody of [hana, gus, nia]) await expect(cardOf(somebody, 'wheel')).toContainText(prize)
  }
  await allAgree()

  // Nia does not reload, so two pages built afresh are compared with one that lived through
  // everything.
  for (const somebody of [gus, hana]) {
    await somebody.page.reload()
    await somebody.isInside()
  }
  await allAgree()
  // Nia signed up last and comes first. An array must match in length as well, so a doubled
  // sign-up would fail here.
  expect(await platform.call('GET', '/api/leads', undefined, hana.token)).toMatchObject([
    { formData: { email: 'nia@example.com' } },
    { formData: { email: 'gus@example.com' } },
  ])

  await hana.takesOffStage('Audience poll')
  await expect(cardOf(nia, 'poll')).toHaveCount(0)

  await test.step('a sign-up card stays for the guest who is typing in it', async () => {
    // Nia has an open form when the card is taken down, while Gus has only a finished one. His
    // goes at once; hers must stay until she has sent it and read the answer, and then go within
    // 15 seconds.
    await cardOf(nia, 'lead').getByRole('button', { name: 'Use another address' }).click()
    await nia.fills('Email address', 'nia.north@example.com')
    await hana.takesOffStage('Guide sign-up')
    await expect(cardOf(gus, 'lead')).toHaveCount(0)
    await nia.presses('Send it')
    await expect(cardOf(nia, 'lead')).toContainText('Signed up with nia.north@example.com')
    await expect(cardOf(nia, 'lead')).toHaveCount(0, { timeout: 15_000 })
  })
})
