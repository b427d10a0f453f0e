/**
 * Ends a command with one sentence when Node is too old for it. Loaded ahead of the others, of which such a
 * Node cannot read a line; so this is written for any.
 */
var wanted = require('../package.json').engines.node.replace('>=', '');

function isOlder(version, than) {
  var ours = version.split('.').map(Number);
  var theirs = than.split('.').map(Number);
  return ours[0] === theirs[0] ? ours[1] < theirs[1] : ours[0] < theirs[0];
}

if (isOlder(process.versions.node, wanted)) {
  console.error(
    'Quenby needs Node.js ' +
      wanted +
      ' or newer, and this is ' +
      process.versions.node +
      '. Get it from nodejs.org.',
  );
  process.exit(1);
}
