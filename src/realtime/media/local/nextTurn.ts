/** Runs after all that waits for a promise now. Unlike a timer, it is not held back in hidden pages. */
export function nextTurn(run: () => void) {
  const { port1, port2 } = new MessageChannel()
  port1.onmessage = () => {
    port1.close()
    run()
  }
  port2.postMessage(null)
}
