import { execFileSync } from 'node:child_process';
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';

/** A program signed in the name of a publisher, with a certificate that is made for it in `folder`. */
export function signedBy(publisher: string, program: string, folder: string): Buffer {
  const key = join(folder, 'key.pem');
  const certificate = join(folder, 'certificate.pem');
  const signed = join(folder, 'signed.exe');
  const run = (command: string, args: string[]) => execFileSync(command, args, { stdio: 'ignore' });
  const purpose = ['-addext', 'extendedKeyUsage=codeSigning', '-subj', `/CN=${publisher}`];
  run('openssl', ['req', '-x509', '-newkey', 'rsa:2048', '-nodes', ...purpose, '-keyout', key, '-out', certificate]);
  run('osslsigncode', ['sign', '-certs', certificate, '-key', key, '-in', program, '-out', signed]);
  const bytes = readFileSync(signed);
  for (const file of [key, certificate, signed]) rmSync(file);
  return bytes;
}
