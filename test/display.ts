import { spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';

// Programs on one display take the focus and the clipboard from each other. So a test file that opens windows imports this,
// and has a display of its own; one that is started by hand on a desktop shows them there.
if (process.platform === 'linux' && !process.env.DISPLAY) {
  const first = 100 + (process.pid % 30_000); // servers that choose a free number may choose the same one
  for (let number = first; number < first + 20 && !process.env.DISPLAY; number++) {
    const display = `:${number}`;
    const server = spawn('Xvfb', [display, '-displayfd', '3', '-screen', '0', '1920x1200x24'], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    });
    process.once('exit', () => server.kill());
    // Ends once the display is there, and without a word where another server has it.
    if (await text(server.stdio[3] as Readable)) process.env.DISPLAY = display;
    server.unref();
  }
}
