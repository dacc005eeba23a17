/*
 * Answers a request for disk space as JSON, or with an internal error when gathering the figures
 * throws.
 */
import { Router } from "express";
import { sendInternalError } from "../frame/http-errors";
import { generatedAudioDiskSpace } from "../library/disk-space";

export const systemRouter = Router();

systemRouter.get("/disk-space", (_request, response) => {
  try {
    response.json(generatedAudioDiskSpace());
  } catch (error) {
    sendInternalError(response, "Free disk space check failed", error);
  }
});
