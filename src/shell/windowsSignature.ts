import koffi from 'koffi';

// What Windows says of the signature in a program. Loaded when one is checked.
const wintrust = koffi.load('wintrust.dll');
const crypt32 = koffi.load('crypt32.dll');

koffi.struct('TrustedFile', { size: 'uint32', path: 'str16', handle: 'void *', subject: 'void *' });
koffi.struct('TrustQuestion', {
  size: 'uint32',
  policy: 'void *',
  client: 'void *',
  ui: 'uint32',
  revocation: 'uint32',
  kind: 'uint32',
  file: 'TrustedFile *',
  action: 'uint32',
  state: 'uint64',
  url: 'void *',
  flags: 'uint32',
  context: 'uint32',
  settings: 'void *',
});
/** The beginning of what the system keeps of a certificate. */
koffi.struct('ProvidedCertificate', { size: 'uint32', certificate: 'uint64' });

const verify = wintrust.func('int32 WinVerifyTrust(int64 window, void *action, _Inout_ TrustQuestion *question)');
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
  const file = { size: koffi.sizeof('TrustedFile'), path, handle: null, subject: null };
  const question = {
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
  };
  const ask = () =>
    new Promise<number>((resolve, reject) => {
      verify.async(NOBODY, GENERIC_VERIFY, question, (error: Error | null, result: number) =>
        error ? reject(error) : resolve(result),
      );
    });
  const result = await ask();
  try {
    if (result !== 0) throw new Error(`Windows does not trust the file (0x${(result >>> 0).toString(16)}).`);
    return signerName(question.state);
  } finally {
    Object.assign(question, { file, action: CLOSE });
    await ask();
  }
}

function signerName(state: number | bigint): string {
  const signer = signerIn(providerOf(state), 0, 0, 0);
  const { certificate } = koffi.decode(certificateIn(signer, 0), 'ProvidedCertificate') as { certificate: bigint };
  const name = new Uint16Array(LONGEST_NAME);
  const length = nameOf(certificate, SIMPLE_NAME, 0, null, name, name.length); // with the zero at its end
  return String.fromCharCode(...name.subarray(0, length - 1));
}
