/* The service worker caches the client for use without a network. The native apps contain their own copy instead. */
;(function () {
  var isBuilt = document.currentScript.dataset.built === 'true'
  var isInShell =
    window.androidBridge ||
    (window.webkit && window.webkit.messageHandlers && window.webkit.messageHandlers.bridge)
  if (!isBuilt || isInShell || !('serviceWorker' in navigator)) return
  // Wait, so that the worker's downloads don't delay the first view.
  window.addEventListener('load', function () {
    setTimeout(function () {
      navigator.serviceWorker.register('/service-worker.js').catch(function (error) {
        console.warn('The page works, but not offline', error)
      })
    }, 3000)
  })
})()
