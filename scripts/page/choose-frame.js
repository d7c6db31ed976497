/* Shows the prepared first frame at once; src/shell/first-frame.ts takes over when the app has loaded. */
;(function () {
  var isInShell =
    window.androidBridge ||
    (window.webkit && window.webkit.messageHandlers && window.webkit.messageHandlers.bridge)
  var isForRunner = false
  var locale = /^zh/i.test(navigator.language) ? 'zh' : 'en'
  try {
    isForRunner = localStorage.getItem('strivon:opens-for') === 'runner'
    locale = localStorage.getItem('klvr.landingLocale') || locale
  } catch {}
  // These pages look different from the frames, and so does the landing page in the native app and in mini-programs.
  if (
    /^\/+(s|ai|bind|(app\/)?(oauth|device))\b|[?&](review|klvr_mp|share)\b/.test(
      location.pathname + location.search,
    )
  )
    return
  if (!isForRunner && (isInShell || /miniProgram/i.test(navigator.userAgent))) return
  // Invitations show what the visitor is invited to.
  if (!isForRunner && /^\/+app\/+(join|t)\b/.test(location.pathname)) return

  var screen = matchMedia('(max-width: 47.99rem)').matches ? 'phone' : 'wide'
  var view = location.hash.slice(2).split('/')[0]
  var name = isForRunner ? 'runner ' + screen : 'visitor ' + locale
  var frame =
    document.querySelector('template[data-frame^="' + name + '"][data-frame~="' + view + '"]') ||
    document.querySelector('template[data-frame^="' + name + '"]')
  var place = document.getElementById('first-frame')
  if (!frame) return
  place.innerHTML = frame.innerHTML.replace(/(https:\/\/)?own-host\.invalid/g, function (_, scheme) {
    return scheme ? location.origin : location.host
  })
  place.querySelectorAll('[data-not-on]').forEach(function (offer) {
    if (new RegExp(offer.dataset.notOn).test(navigator.userAgent)) offer.remove()
  })

  // Presses before the app has loaded are stored here and repeated later.
  place.pressed = []
  place.addEventListener('click', function (event) {
    var button = event.target.closest('button')
    if (button) place.pressed.push(button)
  })
  place.addEventListener('submit', function (event) {
    event.preventDefault()
  })
})()
