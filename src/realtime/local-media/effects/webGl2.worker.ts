// Runs beside the page: asking a broken graphics driver can block for seconds.
self.postMessage(new OffscreenCanvas(1, 1).getContext('webgl2') !== null)
