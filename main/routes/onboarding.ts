import { Router } from "express";
import { trackedAsyncHandler } from "../frame/api-activity";
import { onboarding } from "../upkeep/onboarding";

// A run that fails is no failure of these routes: the status tells of it.
export const onboardingRouter = Router();

onboardingRouter.get("/", (_request, response) => {
  response.json(onboarding.status());
});

onboardingRouter.post("/start", (_request, response) => {
  onboarding.start();
  response.status(202).json(onboarding.status());
});

onboardingRouter.post(
  "/cancel",
  trackedAsyncHandler(async (_request, response) => {
    await onboarding.cancel();
    response.json(onboarding.status());
  }),
);
