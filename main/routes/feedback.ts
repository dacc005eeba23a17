/*
 * Offers one route that checks a feedback form, passes it on with the application's metadata, and
 * confirms it to the client.
 */
import { Router } from "express";
import { trackedAsyncHandler } from "../frame/api-activity";
import {
  type FeedbackMetadata,
  parseFeedbackSubmission,
  submitFeedback,
} from "../services/feedback";
import { answerServiceError } from "./answer-service-error";
import { requestObjectBody } from "./request-body";

export function createFeedbackRouter(metadata: FeedbackMetadata) {
  return Router()
    .post(
      "/",
      trackedAsyncHandler(async (request, response) => {
        // Parsing throws before anything is sent, and the await holds back the 201 until the
        // submission has succeeded.
        await submitFeedback(parseFeedbackSubmission(requestObjectBody(request.body)), metadata);
        response.status(201).json({ submitted: true });
      }),
    )
    .use(answerServiceError);
}
