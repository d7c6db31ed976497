/* Browsers may keep the client for times without a network. The app's shells bring their own copy of it. */
;(function () {
  var isBuilt = document.currentScript.dataset.built === 'true'
  var isInShell =
    window.androidBridge ||
    (window.webkit && window.webkit.messageHandlers && window.webkit.messageHandlers.bridge)
  if (!isBuilt || isInShell || !('serviceWorker' in navigator)) return
  // What the worker fetches must not hold up the first view.
  window.addEventListener('load', function () {
    setTimeout(function () {
      navigator.serviceWorker.register('/service-worker.js').catch(function (error) {
        console.warn('The page works, but not offline', error)
      })
    }, 3000)
  })
})()
