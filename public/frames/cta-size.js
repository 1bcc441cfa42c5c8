// Runs inside the frame of a centered call to action, and tells the stage how high its content is.
new ResizeObserver(() => {
  const height = Math.ceil(document.body.getBoundingClientRect().height)
  parent.postMessage({ type: 'halvo-cta-size', height }, '*')
}).observe(document.body)
