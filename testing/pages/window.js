// What the tests of real windows ask for. A window's load settings say how it behaves.
const { boot } = window.quenbyHost;
document.querySelector('h1').textContent = JSON.stringify(boot.loadSettings);

// Unsaved work keeps the page for this long.
let unsaved = boot.loadSettings.savingTime ?? 0;
window.quenbyHost.onPrepareUnload(done => {
  if (!unsaved) return true;
  setTimeout(() => {
    unsaved = 0;
    window.quenbyHost.send('saved', boot.loadSettings.name);
    done();
  }, unsaved);
  return false;
});
