/**
 * Runs inside the frame: asks the service for a token and reports the result to the embedding page
 * by messages. It starts by itself, and again whenever a token runs out. If the service wants a
 * click, the button is enabled and the click fetches the token. In the mood "silent" nothing is
 * reported.
 */
const query = new URLSearchParams(location.search)
const check = { siteKey: query.get('siteKey'), action: query.get('action') }
const box = document.querySelector('button')
document.documentElement.dataset.theme = query.get('theme')

// Who may embed this frame is settled by its headers.
const tell = (type, token) => parent.postMessage({ type, token }, '*')

async function ask(step) {
  const answer = await fetch(step, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(check),
  })
  if (!answer.ok) throw new Error(`${step} ${answer.status}`)
  return answer.json()
}

function pass({ token, livesMs }) {
  tell('token', token)
  // The page hears of the expiry before a new check starts, so it can drop the old token before
  // the next one arrives.
  setTimeout(() => {
    tell('expired')
    void start()
  }, livesMs)
}

async function start() {
  try {
    const answer = await ask('start')
    if (answer.token) pass(answer)
    if (answer.mood === 'fail') tell('error')
    if (answer.mood === 'click') {
      box.disabled = false
      box.ariaChecked = 'false'
      tell('interactive')
    }
  } catch {
    tell('error')
  }
}

box.addEventListener('click', async () => {
  // Disabled before the request, so a second click can't ask for another token meanwhile.
  box.disabled = true
  box.ariaChecked = 'true'
  try {
    const answer = await ask('click')
    tell('idle')
    pass(answer)
  } catch {
    tell('error')
  }
})

void start()
