/**
 * What the runtime gives a page before anything else runs there, made of what a browser has. The names in
 * capitals are filled in for each page.
 */
;(() => {
  if (window !== window.top) return
  const facts = __FACTS__
  const tellShell = window.__tellShell
  const listeners = new Map()
  const listenersOf = (channel) => listeners.get(channel) ?? listeners.set(channel, new Set()).get(channel)

  const ipcRenderer = {
    send: (channel, ...values) => void tellShell({ kind: 'tell', channel, values }),
    async invoke(channel, ...values) {
      const { problem, value } = await tellShell({ kind: 'ask', channel, values })
      if (problem !== undefined) throw new Error(problem)
      return value
    },
    on: (channel, listener) => void listenersOf(channel).add(listener),
    removeListener: (channel, listener) => void listenersOf(channel).delete(listener),
  }
  window[Symbol.for('halvo.fromShell')] = (channel, values) => {
    for (const listener of listenersOf(channel)) listener({}, ...values)
  }
  const contextBridge = { exposeInMainWorld: (name, value) => Object.defineProperty(window, name, { value }) }
  const runtimeProcess = {
    platform: facts.platform,
    versions: facts.versions,
    getSystemVersion: () => facts.systemVersion,
  }

  /** A screen or window that the shell has chosen, as playing video. */
  async function playSource({ name, picture }) {
    const image = new Image()
    image.src = picture
    await image.decode()
    const canvas = Object.assign(document.createElement('canvas'), {
      width: image.width,
      height: image.height,
    })
    const context = canvas.getContext('2d')
    const stream = canvas.captureStream(10)
    const [track] = stream.getVideoTracks()
    Object.defineProperty(track, 'label', { value: name })
    const timer = setInterval(() => {
      if (track.readyState === 'ended') clearInterval(timer)
      context.drawImage(image, 0, 0)
    }, 100)
    return stream
  }

  if (navigator.mediaDevices) {
    navigator.mediaDevices.getDisplayMedia = async ({ audio } = {}) => {
      const userGesture = navigator.userActivation.isActive
      const source = await tellShell({ kind: 'capture', audioRequested: Boolean(audio), userGesture })
      if (!source) throw new DOMException('Permission denied', 'NotAllowedError')
      return playSource(source)
    }
  }
  /** The shell decides on new windows and builds them; a page can't reach into one that it has opened. */
  window.open = (address = '') => {
    const url = new URL(address, location.href)
    void tellShell({ kind: 'open', address: url.href })
    const isOwn = url.origin === location.origin
    return isOwn ? { closed: false, opener: null, close() {}, focus() {}, postMessage() {} } : null
  }
  addEventListener('click', (event) => {
    const link = event.target instanceof Element ? event.target.closest('a[target="_blank"]') : null
    if (!link || event.defaultPrevented) return
    event.preventDefault()
    window.open(link.href)
  })
  document.addEventListener('fullscreenchange', () =>
    tellShell({ kind: 'fullScreen', isOn: Boolean(document.fullscreenElement) }),
  )
  addEventListener('pointerdown', () => void tellShell({ kind: 'mouseDown' }), true)
  // The shell's keys still reach the page here: nobody can be asked while a key is on its way.
  addEventListener(
    'keydown',
    ({ key, code, ctrlKey, metaKey, altKey, shiftKey, repeat }) => {
      const modifiers = {
        control: ctrlKey,
        meta: metaKey,
        alt: altKey,
        shift: shiftKey,
        isAutoRepeat: repeat,
      }
      if (ctrlKey || metaKey || /^F\d+$/.test(key))
        tellShell({ kind: 'key', press: { key, code, ...modifiers } })
    },
    true,
  )

  const installBridge = __BRIDGE__
  installBridge(() => ({ contextBridge, ipcRenderer }), runtimeProcess, { protocol: facts.protocol })
})()
