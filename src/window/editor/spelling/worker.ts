import { answerJobs } from '../../kit/jobThread.ts';
import { spellingJobs } from './jobs.ts';

// The thread that has the dictionaries: building one stops it for up to half a second.
answerJobs(spellingJobs());
