// What the window tests ask about.
const { boot, onPrepareUnload } = window.quenbyHost;
document.querySelector('h1').textContent = JSON.stringify(boot.loadSettings);
