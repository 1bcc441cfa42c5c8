/*
 * Sends messages, files and questions between a host and guests, and checks who gets to see them.
 * Private words must stay private, words written offline must arrive, and a question must go live
 * only when the host says so. The steps often wait on one person's page for what another has done,
 * and this keeps the people in step with each other.
 */
import { expect, test } from './support/test'

test('three people chat in public and in private, with a file', async ({ person }) => {
  const [hana, gus, nia] = await Promise.all([
    person('Hana', { signedIn: true }),
    person('Gus'),
    person('Nia'),
  ])
  await hana.enters()
  await Promise.all([gus.enters(), nia.enters()])

  await hana.says('Welcome, all')
  // Gus hasn't opened the chat yet, or the message would already count as read.
  await expect(gus.button(/Chat.*1 unread/)).toBeVisible()
  await Promise.all([gus.opensTab('Chat'), nia.opensTab('Chat')])
  await gus.actsOnMessage('Welcome, all', 'React')
  await gus.presses('React with 👍')
  // The label names who reacted, so Nia can only press it once Gus's reaction has reached her.
  await nia.presses('Add 👍 reaction. Reacted by Gus')
  await expect(hana.button('Add 👍 reaction. Reacted by Gus, Nia')).toBeVisible()

  await gus.composer.fill('@ni')
  // Here the keys pick the suggested person for a private message instead of breaking the line:
  // what follows goes to Nia.
  await gus.composer.press('Shift+Enter')
  await gus.attaches('logo.svg', '<svg/>')
  await gus.reads(/Chat uploads support .* only/)
  await gus.attaches('notes.txt', 'for Nia')
  await gus.says('Just for you')
  // The text and the file went out as a single message, hence 1 unread and not 2.
  await nia.showsConversation('Gus, 1 unread')
  const downloading = nia.page.waitForEvent('download')
  await nia.presses('Download notes.txt')
  expect((await downloading).suggestedFilename()).toBe('notes.txt')
  // Hana is left with a single conversation, so nothing of the private one shows on her side.
  await expect(hana.page.getByRole('group', { name: 'Conversations' }).getByRole('button')).toHaveCount(1)
})

test('words written over a cut link arrive once, and a draft for somebody who left stays', async ({
  person,
}) => {
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  await hana.enters()
  await gus.enters()
  await Promise.all([hana.opensTab('Chat'), gus.opensTab('Chat')])

  await gus.context.setOffline(true)
  // Written without a connection, the message waits as "Sending…" and goes out once the link is
  // back.
  await gus.says('Can you hear me?')
  await gus.reads('Sending…')
  await hana.says('While you were away')
  await gus.context.setOffline(false)
  await hana.readsInChat('Can you hear me?')
  await gus.readsInChat('While you were away')
  await gus.readsInChat('Can you hear me?')

  await hana.actsOnMessage('Can you hear me?', 'Feature message')
  await expect(gus.page.getByTestId('featured-comment')).toContainText('Can you hear me?')

  await hana.opensPrivateChatWith('Gus')
  await gus.leaves()
  // Makes sure Hana's page knows that Gus is gone before she tries to send.
  await hana.reads('Gus is not currently in the room')
  await hana.composer.fill('One more thing')
  await hana.composer.press('Enter')
  await hana.reads('Gus has left the room. Your draft is saved.')
  await expect(hana.composer).toHaveValue('One more thing')
})

test('a question goes from a guest to the stage and is answered', async ({ person }) => {
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  await hana.enters()
  await gus.enters()
  await gus.asks('Will there be a recording?', { anonymously: true })

  await expect(hana.button(/Q&A.*1 unread/)).toBeVisible()
  await hana.opensTab('Q&A')
  await hana.presses('Preview')
  const card = gus.page.getByRole('region', { name: 'Question from Audience' })
  // The preview is confirmed on the host's side first. Only then does a hidden card on Gus's page
  // show that it was kept from him.
  await hana.reads('Preview · host only')
  await expect(card).toBeHidden()
  await hana.presses('Go Live to Attendees')
  await expect(card).toContainText('Will there be a recording?')
  await expect(card).toContainText('Anonymous')
  await hana.says('Good question')
  await hana.actsOnMessage('Good question', 'Feature message')
  const comment = gus.page.getByTestId('featured-comment')
  // Repeats the whole measurement until it holds, as both boxes may still be moving. A question at
  // 100 with a height of 80 ends at 180, so a comment at 190 is clear of it. A missing box gives
  // null, which fails this round and is tried again.
  await expect(async () => {
    const [upper, lower] = [await card.boundingBox(), await comment.boundingBox()]
    expect(upper && lower && upper.y + upper.height <= lower.y).toBe(true)
  }, 'the question stands clear of a featured comment').toPass({ timeout: 10_000 })
  // Featuring the comment was done in the chat, so Hana has to return to the questions.
  await hana.opensTab('Q&A')
  await gus.presses('Upvote question: Will there be a recording?')
  await gus.reads('Question upvoted')

  await hana.presses('Message')
  await hana.fills('Your Message', 'I will mail you the link')
  await hana.presses('Send Private Message')
  await hana.presses('Mark Answered')
  await hana.fills('Answer (optional)', 'Yes, tomorrow')
  // Looked up inside the dialog, because the button that opened it has the same name.
  await hana.page.getByRole('dialog').getByRole('button', { name: 'Mark Answered' }).click()
  await gus.reads(/Answer: Yes, tomorrow/)
  // Answering also takes the question off the stage.
  await expect(card).toBeHidden()

  await gus.opensTab('Chat')
  await gus.showsConversation('Hana')
  // The private reply reaches Gus with his question quoted, although the stage showed him as
  // anonymous.
  await gus.readsInChat('Re: Will there be a recording?')
})
