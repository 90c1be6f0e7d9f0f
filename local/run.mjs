// Installs the project's packages if need be, and runs a command on the Node among them. An old Node must be able to
// read this file and say that it is too old. So it is plain JavaScript, without packages and without `await` outside
// functions.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const OLDEST_NODE = 20;
const root = fileURLToPath(new URL('..', import.meta.url));
const bin = join(root, 'node_modules/.bin');

function fail(message) {
  console.error(message);
  process.exit(1);
}

/** Compares npm's note about its last install with the lockfile. */
function isInstalled() {
  const note = join(root, 'node_modules/.package-lock.json');
  if (!existsSync(note)) return false;
  const packagesOf = (file) => JSON.parse(readFileSync(file, 'utf8')).packages;
  const installed = packagesOf(note);
  const wanted = packagesOf(join(root, 'package-lock.json'));
  delete wanted['']; // the project itself
  return Object.keys(wanted).every((path) => {
    const found = installed[path];
    return found ? found.version === wanted[path].version : wanted[path].optional;
  });
}

// Two installs at once break each other. So npm and all that it runs must end with this process. If this process is
// killed, a pipe closes, and the helper that reads the pipe kills npm's process group.
const END_WITH_PARENT = '(read -r _ || kill -s KILL -- -$$) <&3 >/dev/null 2>&1 & exec "$@" 3<&-';

async function npm(...args) {
  // Hides npm's warnings that its own Node is too old for our tools: they run on the Node among the packages.
  const command = ['npm', ...args, '--loglevel=error'];
  const child = spawn('sh', ['-c', END_WITH_PARENT, 'sh', ...command], {
    cwd: root,
    detached: true, // in a process group of its own
    stdio: ['ignore', 'pipe', 'pipe', 'pipe'],
  });
  let output = '';
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => (output += text));
  child.once('exit', () => child.stdio[3].end('done\n'));
  const [code] = await once(child, 'close');
  return { code, output };
}

const NO_NETWORK = /ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ETIMEDOUT|ENETUNREACH|ERR_SOCKET_TIMEOUT|ENOTCACHED/;

async function install() {
  console.log('Installing packages, which takes about a minute.');
  // Without a network the install would try each package for minutes, though all may be in its cache. A reset
  // connection still means a network: some firewalls block the ping, but not packages.
  const ping = await npm('ping', '--fetch-retries=1', '--fetch-timeout=20000');
  const offline = NO_NETWORK.test(ping.output) ? ['--offline'] : [];
  const { code, output } = await npm('ci', '--include=dev', ...offline);
  if (code === 0) return;
  if (/ENOSPC/.test(output)) fail('The disk is full: free some space, then run this again.');
  if (NO_NETWORK.test(output) || /ECONNRESET/.test(output)) {
    fail("npm can't reach its registry: check the network, then run this again.");
  }
  fail(`The packages could not be installed.\n${output}`);
}

const [major] = process.versions.node.split('.');
if (Number(major) < OLDEST_NODE) {
  fail(
    `Node ${process.versions.node} is too old: install Node ${OLDEST_NODE} or newer, then run this again.`,
  );
}

// If npm is killed, it doesn't stop this process. (`exec` in the scripts makes npm our parent.)
const parent = process.ppid;
setInterval(() => process.ppid === parent || process.exit(1), 500).unref();

async function runCommand() {
  if (!isInstalled()) await install();
  const name = process.argv[2];
  const args = [join(root, 'local/commands/main.ts'), ...process.argv.slice(2)];
  const command = spawn(join(bin, 'node'), args, {
    cwd: root,
    stdio: 'inherit',
    env: {
      ...process.env,
      PATH: `${bin}${delimiter}${process.env.PATH}`,
      // Tests and other commands always use the addresses of the default port.
      PORT: ['start', 'dev'].includes(name) ? process.env.PORT : '',
    },
  });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => command.kill(signal));
  const [code] = await once(command, 'exit');
  process.exit(code === null ? 1 : code);
}
void runCommand();
