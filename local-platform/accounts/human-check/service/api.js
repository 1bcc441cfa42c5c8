/**
 * The page object of the stand-in verification service. As with the real one, the check itself runs in a frame of the
 * service, and the page only ever hears its result.
 */
;(() => {
  // The browser sets currentScript only while the script first runs, so the address must be read
  // here and not in a later callback. It gives the frame's address, the expected origin and the
  // "onload" name.
  const ownAddress = new URL(document.currentScript.src)
  const frames = new Map()
  let lastId = 0

  function frameFor({ sitekey, action, theme, size }) {
    const frame = document.createElement('iframe')
    const address = new URL('frame', ownAddress)
    address.search = new URLSearchParams({ siteKey: sitekey, action, theme, size }).toString()
    frame.title = 'Security check'
    frame.style.cssText = `display:none;border:0;height:65px;width:${size === 'compact' ? '150px' : '100%'};max-width:300px;margin:0 auto`
    frame.src = address.href
    return frame
  }

  // Turns a message of the frame into the page's callbacks. The frame stays hidden until a click
  // is needed, and is hidden again once the click was accepted.
  function hear(frame, options, { type, token }) {
    if (type === 'token') options.callback?.(token)
    if (type === 'expired') options['expired-callback']?.()
    if (type === 'interactive') {
      options['before-interactive-callback']?.()
      frame.style.display = 'block'
    }
    if (type === 'idle') {
      frame.style.display = 'none'
      options['after-interactive-callback']?.()
    }
    // A page that handles the error returns something truthy from its callback, which keeps the
    // warning out of the console.
    if (type === 'error' && !options['error-callback']?.()) console.warn('The security check failed.')
  }

  window.turnstile = {
    render(slot, options) {
      const container = typeof slot === 'string' ? document.querySelector(slot) : slot
      const id = `check-${++lastId}`
      const frame = frameFor(options)
      const listener = (event) => {
        // Several checks can be on one page, so each listener takes messages from its own frame
        // only.
        if (event.source === frame.contentWindow && event.origin === ownAddress.origin) {
          hear(frame, options, event.data)
        }
      }
      window.addEventListener('message', listener)
      frames.set(id, { frame, listener })
      container.append(frame)
      return id
    },
    remove(id) {
      // An unknown or already removed id gives an empty object, so the steps below do nothing
      // instead of throwing.
      const { frame, listener } = frames.get(id) ?? {}
      window.removeEventListener('message', listener)
      frame?.remove()
      frames.delete(id)
    },
  }

  // The page names a global function in the script's address, which is called once render and
  // remove exist.
  const onLoad = window[ownAddress.searchParams.get('onload')]
  if (typeof onLoad === 'function') onLoad()
})()
