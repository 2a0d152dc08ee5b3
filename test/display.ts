import { spawn } from 'node:child_process';
import { once } from 'node:events';

// Programs on one display take the focus and the clipboard from each other. So a test file that opens windows imports this,
// and has a display of its own; one that is started by hand on a desktop shows them there.
if (process.platform === 'linux' && !process.env.DISPLAY) {
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1920x1200x24'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  process.once('exit', () => server.kill());
  const [number] = await once(server.stdio[3]!, 'data'); // it says so once windows can open
  process.env.DISPLAY = `:${String(number).trim()}`;
  server.stdio[3]!.destroy();
  server.unref();
}
