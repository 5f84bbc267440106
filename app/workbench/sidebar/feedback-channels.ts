import {serviceConfig} from "../../../config/folivant-services"

/** Whether the makers have given an address to which users can write. */
export const hasFeedbackChannels = () => Object.values(serviceConfig.feedback).some(Boolean)
