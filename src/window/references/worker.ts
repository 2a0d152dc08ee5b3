import { answerJobs } from '../kit/jobThread.ts';
import { jobs } from './jobs.ts';

// The thread that formats the window's citations.
answerJobs(jobs());
