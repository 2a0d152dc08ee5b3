import koffi from 'koffi';

// What Windows says of the signature in a program. Loaded when one is checked.
const wintrust = koffi.load('wintrust.dll');
const crypt32 = koffi.load('crypt32.dll');

koffi.struct('TrustedFile', { size: 'uint32', path: 'void *', handle: 'void *', subject: 'void *' });
koffi.struct('TrustQuestion', {
  size: 'uint32',
  policy: 'void *',
  client: 'void *',
  ui: 'uint32',
  revocation: 'uint32',
  kind: 'uint32',
  file: 'void *',
  action: 'uint32',
  state: 'uint64',
  url: 'void *',
  flags: 'uint32',
  context: 'uint32',
  settings: 'void *',
});
/** The beginning of what the system keeps of a certificate. */
koffi.struct('ProvidedCertificate', { size: 'uint32', certificate: 'uint64' });

const verify = wintrust.func('int32 WinVerifyTrust(int64 window, void *action, void *question)');
const providerOf = wintrust.func('uint64 WTHelperProvDataFromStateData(uint64 state)');
const signerIn = wintrust.func(
  'uint64 WTHelperGetProvSignerFromChain(uint64 provider, uint32 signer, int32 counter, uint32 at)',
);
const certificateIn = wintrust.func('uint64 WTHelperGetProvCertFromChain(uint64 signer, uint32 at)');
const nameOf = crypt32.func(
  'uint32 CertGetNameStringW(uint64 certificate, uint32 kind, uint32 flags, void *detail, _Out_ uint16 *name, uint32 length)',
);

/** WINTRUST_ACTION_GENERIC_VERIFY_V2: the signature of a program, as before Windows runs it. */
const GENERIC_VERIFY = Buffer.from('6b c5 aa 00 44 cd d0 11 8c c2 00 c0 4f c2 95 ee'.replaceAll(' ', ''), 'hex');
const NO_UI = 2;
const A_FILE = 1;
const OPEN = 1;
const CLOSE = 2;
/** Its own window handle: nobody is asked anything. */
const NOBODY = -1;
const SIMPLE_NAME = 4;
const LONGEST_NAME = 512;

/** The name in the certificate that a program is signed with. Fails unless Windows trusts it and the file is unchanged. */
export async function signerOf(path: string): Promise<string> {
  // All of it stays in one place until the end: Windows comes back to it, to close the file for one.
  const length = path.length + 1;
  const name = koffi.alloc('uint16', length);
  const file = koffi.alloc('TrustedFile', 1);
  const question = koffi.alloc('TrustQuestion', 1);
  const letters = Array.from({ length }, (_, at) => path.charCodeAt(at) || 0); // with a zero at its end
  koffi.encode(name, 'uint16', letters, length);
  koffi.encode(file, 'TrustedFile', { size: koffi.sizeof('TrustedFile'), path: name, handle: null, subject: null });
  koffi.encode(question, 'TrustQuestion', {
    size: koffi.sizeof('TrustQuestion'),
    policy: null,
    client: null,
    ui: NO_UI,
    revocation: 0,
    kind: A_FILE,
    file,
    action: OPEN,
    state: 0,
    url: null,
    flags: 0,
    context: 0,
    settings: null,
  });
  const ask = () =>
    new Promise<number>((resolve, reject) => {
      verify.async(NOBODY, GENERIC_VERIFY, question, (error: Error | null, result: number) =>
        error ? reject(error) : resolve(result),
      );
    });
  try {
    const result = await ask();
    if (result !== 0) throw new Error(`Windows does not trust the file (0x${(result >>> 0).toString(16)}).`);
    return signerName(koffi.decode(question, 'TrustQuestion').state);
  } finally {
    koffi.encode(question, koffi.offsetof('TrustQuestion', 'action'), 'uint32', CLOSE);
    await ask();
    for (const memory of [question, file, name]) koffi.free(memory);
  }
}

function signerName(state: number | bigint): string {
  const signer = signerIn(providerOf(state), 0, 0, 0);
  const { certificate } = koffi.decode(certificateIn(signer, 0), 'ProvidedCertificate') as { certificate: bigint };
  const name = new Uint16Array(LONGEST_NAME);
  const length = nameOf(certificate, SIMPLE_NAME, 0, null, name, name.length); // with the zero at its end
  return String.fromCharCode(...name.subarray(0, length - 1));
}
