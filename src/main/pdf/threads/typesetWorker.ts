import { assistant } from './assistant.ts';

// The thread that typesets. Its assistant starts while it loads its own modules.
assistant();
await import('./typesetJobs.ts');
