import { spawnSync } from 'node:child_process';

/** Ways to mount a drive on the folder `$0`. */
export const SMALL = 'mount -t tmpfs -o size=1m tmpfs "$0"';
/** One that answers nobody, since no program stands behind it. */
export const DEAD = 'exec 3<>/dev/fuse && mount -i -t fuse -o fd=3,rootmode=40000,user_id=0,group_id=0 dead "$0"';

/** The beginning of a command that has a drive in the place of a folder. Nobody else sees it. */
export const onDrive = (mount: string, folder: string): [string, ...string[]] => [
  ...(['unshare', '--user', '--map-root-user', '--mount'] as const),
  ...['sh', '-c', `${mount} && exec "$@"`, folder],
];

/** Whether drives can be mounted here. */
export function canMount(mount: string, folder: string): boolean {
  const [command, ...args] = onDrive(mount, folder);
  return spawnSync(command, [...args, 'true']).status === 0;
}
